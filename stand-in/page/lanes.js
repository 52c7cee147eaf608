// Shows the last two minutes: a line for each object, with bars for the time when it existed.
import {make} from "./panels.js";

const shown = 120; // seconds
const origin = Date.now();
const seconds = time => (time - origin) / 1000;

export const duration = milliseconds => {
    const total = Math.max(0, milliseconds) / 1000;
    if (total < 10) return `${total.toFixed(1)} s`;
    if (total < 60) return `${Math.floor(total)} s`;
    const [hours, minutes] = [Math.floor(total / 3600), Math.floor(total / 60) % 60];
    return hours ? `${hours} h ${minutes} min` : `${minutes} min ${Math.floor(total % 60)} s`;
};

export class Lanes {
    constructor() {
        const scale = make("div", {class: "scale", "aria-hidden": "true"},
                           ...[90, 60, 30].map(ago => make("span", {}, `${ago} s ago`)));
        this.element = make("div", {class: "lanes"}, make("div", {class: "lane head"}, scale));
        this.lanes = new Set();
        this.tick();
        // Four times a second looks smooth and costs little.
        setInterval(() => document.hidden || this.tick(), 250);
    }

    tick() {
        this.element.style.setProperty("--now", seconds(Date.now()));
        for (const lane of this.lanes) lane.tick();
    }

    // The note explains the name. The order of the buttons stays.
    add(name, note, ...buttons) {
        const lane = new Lane(name, note, buttons);
        this.lanes.add(lane);
        this.element.append(lane.element);
        return lane;
    }
}

class Lane {
    constructor(name, note, buttons) {
        this.bars = new Map();
        // The text for a normal state, shown instead of the age.
        this.calm = undefined;
        // Whether something is wrong while nothing exists, and the text for that.
        this.isMissed = () => true;
        this.absent = "not needed";
        this.track = make("div", {class: "track"});
        this.state = make("span", {class: "age"});
        this.element = make("div", {class: "lane", role: "group", "aria-label": name},
                            make("span", {class: "name", title: note}, name), this.state, this.track,
                            make("span", {class: "buttons"}, ...buttons));
    }

    get isThere() {
        return this.bars.size > 0;
    }

    // An object exists since this time, for example a process. Its kind sets the colour. A new kind for a
    // known object applies from now on.
    show(key, since, kind = "") {
        const bar = this.bars.get(key);
        if (bar?.kind === kind) return;
        if (!bar && !this.isThere && this.goneAt) this.back = {at: Date.now(), after: since - this.goneAt};
        if (bar) this.close(bar, Date.now());
        const element = make("i", {class: `bar ${kind}`});
        const from = bar ? Date.now() : since;
        element.style.setProperty("--from", Math.max(seconds(from), seconds(Date.now()) - 100 * shown));
        this.track.append(element);
        this.bars.set(key, {element, kind, since});
        this.tick();
    }

    // Ends the bars of all other objects.
    keep(keys, time) {
        for (const [key, bar] of this.bars) {
            if (keys.includes(key)) continue;
            this.close(bar, time);
            bar.element.classList.add("ended");
            this.bars.delete(key);
            this.goneAt = time;
        }
        this.tick();
    }

    close(bar, time) {
        bar.element.classList.add("over");
        bar.element.style.setProperty("--to", seconds(time));
        setTimeout(() => bar.element.remove(), shown * 1000);
    }

    tick() {
        const bars = [...this.bars.values()];
        const kind = bars.find(bar => bar.kind)?.kind;
        const isBack = this.back && Date.now() - this.back.at < 10_000;
        const hasLeft = !bars.length && this.goneAt && !this.isMissed();
        this.state.className = `age ${hasLeft ? "" : !bars.length ? "gone" : kind ? "odd" : isBack ? "back" : ""}`;
        this.state.textContent = hasLeft ? this.absent
            : !bars.length ? (this.goneAt ? `gone for ${duration(Date.now() - this.goneAt)}` : "")
            : kind ? kind
            : isBack ? (this.back.after < 300 ? "back at once" : `back after ${duration(this.back.after)}`)
            : this.calm ?? duration(Date.now() - Math.min(...bars.map(bar => bar.since)));
    }
}
