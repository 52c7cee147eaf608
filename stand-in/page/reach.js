// The list of computers that technicians can reach without their users. A click opens a session there.
import {devices, watchDevices} from "./devices.js";
import {ask, confirm} from "./dialogs.js";
import {addPanel, complain, make, refill} from "./panels.js";
import {tell} from "./service.js";
import {choose, me, sessions} from "./sessions.js";

const {body, show: showPanel} = addPanel("customers", "devices-panel", "Within reach");
const list = make("ul", {class: "customers devices"});
body.append(list);

// Opens a session, or shows the technician's own one again.
async function open(device) {
    const own = [...sessions.values()].find(session =>
        session.device === device.number && session.stage !== "ended" && session.technician === me.name);
    if (own) return choose(own.number);
    const answer = await tell("visit", device.number, me.name);
    choose(Number(/session (\d+)/.exec(answer)[1]));
}

async function rename(device) {
    const name = await ask("What shall it be called?", "Rename", {value: device.name});
    if (name) await tell("rename", device.number, name);
}

async function uninstall(device) {
    const text = "It can be reached only with its user's help then.";
    if (await confirm(`Remove the agent from ${device.name}?`, text, "Remove")) await tell("uninstall", device.number);
}

function stateOf({isHere, computer}) {
    const about = [computer.OSName?.trim(), computer.IPAddress].filter(Boolean).join("\n");
    if (!isHere) return {text: "Away", mood: "over", about};
    const user = computer.LastLoggedInUser || "Nobody signed in";
    if (computer.inSession) return {text: `${user}, in a session`, mood: "good", about};
    return {text: computer.Locked && computer.LastLoggedInUser ? `${user}, locked` : user, mood: "calm", about};
}

function toRow(device) {
    const {text, mood, about} = stateOf(device);
    const button = (sign, does, act) => make("button", {class: "quiet icon", title: does, "aria-label": `${does} ${device.name}`,
                                                        onclick: () => act(device).catch(complain)}, sign);
    return make("li", {class: "device", "data-key": device.number},
                make("button", {class: `customer ${mood}`, title: "Open a session", disabled: !device.isHere,
                                onclick: () => open(device).catch(complain)},
                     make("b", {}, device.name), make("span", {class: "stage"}, text),
                     make("span", {class: "about"}, about)),
                button("✎", "Rename", rename), button("✕", "Remove", uninstall));
}

function show() {
    const all = [...devices.values()].filter(device => !device.isRemoved)
        .sort((a, b) => b.isHere - a.isHere || a.number - b.number);
    showPanel(all.length > 0);
    refill(list, ...all.map(toRow));
}
showPanel(false);
watchDevices(show);
