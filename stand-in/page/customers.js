// The list of customers: those who wait, those who are being helped, and those who were helped.
import {devices, watchDevices} from "./devices.js";
import {addPanel, clock, complain, make, refill} from "./panels.js";
import {tell} from "./service.js";
import {choose, current, isFromCustomer, me, sessions, watch} from "./sessions.js";
import {shortcut} from "./shortcuts.js";

const {body, actions} = addPanel("customers", "customers-panel", "Customers");
const list = make("ol", {class: "customers"});
body.append(list);
actions.append(shortcut("n", make("button", {class: "quiet", title: "Open a session for another customer", onclick: openSession}, "New")));

export async function openSession({detail}) {
    // A double click must open only one session.
    if (detail > 1) return;
    try {
        const answer = await tell("open");
        choose(Number(/session (\d+)/.exec(answer)[1]));
    } catch (error) {
        complain(error);
    }
}

export const spaced = pin => pin.replace(/(\d{3})(?=\d)/g, "$1 ");
export const nameOf = session => devices.get(session.device)?.name ?? (session.computer || `Customer ${session.number}`);

const day = new Intl.DateTimeFormat("en", {day: "numeric", month: "long"});
function overSince({events}) {
    const {time} = events.at(-1);
    const date = day.format(time * 1000);
    return `Over since ${date === day.format(Date.now()) ? "" : `${date}, `}${clock(time)}`;
}

export function stageOf(session) {
    if (session.stage === "waiting" && session.device) return {text: "Is being opened", mood: "warn"};
    if (session.stage === "waiting") return {text: `PIN ${spaced(session.pin)}`, mood: "calm"};
    if (session.stage === "ended") return {text: overSince(session), mood: "over"};
    if (!session.isHere) return {text: "Not connected", mood: "bad"};
    if (session.answer === "asked") return {text: "Is being asked", mood: "warn"};
    if (session.stage === "arrived") return {text: session.device ? "Has said no" : "Waits for help", mood: "warn"};
    if (session.stage === "on hold") return {text: "On hold", mood: "warn"};
    return {text: session.technician === me.name ? "With you" : `With ${session.technician}`, mood: "good"};
}

const isChatSeen = () => document.visibilityState === "visible" && document.getElementById("chat").checkVisibility();

function countUnread() {
    let all = 0;
    for (const session of sessions.values()) {
        if (session === current() && isChatSeen()) session.read = session.events.length;
        session.unread = session.events.slice(session.read ?? session.events.length).filter(isFromCustomer).length;
        session.read ??= session.events.length;
        all += session.unread;
    }
    all += [...sessions.values()].filter(isWaiting).length;
    document.title = all ? `(${all}) Technician` : "Technician";
}

// Waiting customers come first. They are also announced at the top of the page, since the list may be long or
// closed.
const isWaiting = ({stage, isHere, answer, device}) => stage === "arrived" && isHere && answer !== "asked" && !device;
const rankOf = session => isWaiting(session) ? 0 : session.stage === "ended" ? 2 : 1;
const waiting = make("button", {class: "waiting", hidden: true});
document.getElementById("connection").before(waiting);

function tellWaiting([next, ...others]) {
    waiting.hidden = !next;
    if (!next) return;
    const text = others.length ? `${others.length + 1} wait for help` : `${nameOf(next)} waits for help`;
    if (waiting.textContent !== text) waiting.textContent = text;
    waiting.onclick = () => choose(next.number);
}

function show() {
    countUnread();
    const open = [...sessions.values()].sort((a, b) => rankOf(a) - rankOf(b) || b.number - a.number);
    tellWaiting(open.filter(isWaiting).reverse());
    refill(list, ...open.map(session => {
        const {text, mood} = stageOf(session);
        const row = make("button", {class: `customer ${mood}`, onclick: () => choose(session.number)},
                         make("b", {}, nameOf(session)), make("span", {class: "stage"}, text),
                         make("span", {class: "note"}, session.unread || ""));
        row.ariaCurrent = session === current();
        return make("li", {"data-key": session.number}, row);
    }));
}
watch(show);
watchDevices(show);
document.addEventListener("visibilitychange", show);
document.addEventListener("front", show);

// Selects the next customer above or below.
document.addEventListener("keydown", event => {
    const step = {ArrowUp: -1, ArrowDown: 1}[event.key];
    if (!step || !list.contains(document.activeElement)) return;
    const rows = [...list.querySelectorAll("button")];
    const next = rows[rows.indexOf(document.activeElement) + step];
    event.preventDefault();
    next?.click();
    list.querySelector("[aria-current=true]")?.focus();
});
