// The customer's computer: the client's programs, its link to the servers, its events, and buttons that cause
// trouble.
import {devices} from "./devices.js";
import {Lanes} from "./lanes.js";
import {addPanel, complain, make} from "./panels.js";
import {on, tell} from "./service.js";
import {sessions} from "./sessions.js";

const {body, actions} = addPanel("machine", "machine-panel", "The customer's computer");
const lanes = new Lanes();
const log = make("ol", {class: "log", "aria-label": "What has happened"});
body.append(lanes.element, log);

function button(title, does, ...command) {
    return make("button", {"aria-label": does, title: does, onclick: () => tell(...command).catch(complain)}, title);
}

// After a session the client removes itself, and the agent does so when it is told. No programs are missing
// then.
const isHelped = () => [...sessions.values()].some(({device, stage}) => !device && !["waiting", "ended"].includes(stage));
const isWithinReach = () => [...devices.values()].some(({isRemoved}) => !isRemoved);
// The client's windows end when the user signs out.
let isSomebodyThere = true;
const isClientMissed = program => program.endsWith("Ui") && !isSomebodyThere ? false : program.startsWith("Unattended") ? isWithinReach() :
    ["Service", "Ui"].includes(program) ? isHelped() : isHelped() || isWithinReach();

// -- The servers

const silence = make("button", {onclick: () => tell(isSilent ? "back" : "silent").catch(complain)});
const link = lanes.add("Link to the servers", "Where the client hears what is wanted of it",
                       button("Cut", "Cut the link", "cut"), silence);
link.isMissed = () => isClientMissed("");
let isSilent = false;

on("servers", servers => {
    const now = Date.now();
    isSilent = servers.silent || servers.refuses || servers.status > 0;
    silence.textContent = isSilent ? "Speak" : "Silence";
    silence.title = isSilent ? "Let the servers behave again" : "Let the servers say nothing any more";
    const kind = servers.silent ? "silent" : "";
    link.keep(servers.links.map(each => each.number), now);
    for (const each of servers.links) link.show(each.number, each.since, kind);
});

// -- The machine

// In the order of the lines.
const notes = {
    Service: "Keeps the session and the link to the servers",
    ProcessChecker: "Watches over the others and starts them again",
    Ui: "What the customer sees",
    LoggerProcess: "Sends what the others report",
    CrashHandler: "One waits beside each program for its crash",
};
const programs = new Map();
const users = new Map();

const restart = button("Restart", "Restart the computer", "machine", "restart");
restart.hidden = true;
actions.append(restart);

function laneOf(program) {
    if (!programs.has(program)) {
        const freeze = button("Freeze", `Freeze ${program}`, "machine", "freeze", program);
        freeze.onclick = () => tell("machine", freeze.textContent.toLowerCase(), program).catch(complain);
        const lane = lanes.add(program, notes[program] ?? "", freeze,
                               button("Kill", `Kill ${program}`, "machine", "kill", program));
        lane.freeze = freeze;
        lane.isMissed = () => isClientMissed(program);
        lane.element.style.order = (Object.keys(notes).indexOf(program) + 1) || 9;
        programs.set(program, lane);
    }
    return programs.get(program);
}

function laneOfUser(user) {
    if (!users.has(user)) {
        const lock = make("button", {onclick: () => tell("machine", ...lock.value.split(" ")).catch(complain)});
        users.set(user, Object.assign(lanes.add(user, "Who is signed in"), {lock, calm: "signed in", absent: "signed out", isMissed: () => false}));
        users.get(user).element.querySelector(".buttons").append(lock);
    }
    return users.get(user);
}

// A question that only the customer can answer. Users without the rights of an administrator need a name and
// a password, which must be entered in a terminal: machine consent accept USER.
const question = make("span");
const prompt = make("p", {class: "notice warn", role: "status", hidden: true}, question, " ",
                    button("Yes", "Answer yes, as the customer", "machine", "consent", "accept"), " ",
                    button("No", "Answer no, as the customer", "machine", "consent", "decline"));
body.prepend(prompt);

on("machine", machine => {
    restart.hidden = false;
    isSomebodyThere = machine.users.length > 0;
    prompt.hidden = !machine.prompt;
    question.textContent = `The customer is being asked: may ${machine.prompt} run as administrator?`;
    const byName = Map.groupBy(machine.programs, program => program.name);
    for (const [name, lane] of programs) lane.keep((byName.get(name) ?? []).map(program => program.id), machine.time);
    for (const [name, all] of byName) {
        const lane = laneOf(name);
        for (const program of all) lane.show(program.id, program.since, program.frozen ? "frozen" : "");
        lane.freeze.textContent = all.some(program => program.frozen) ? "Thaw" : "Freeze";
    }

    for (const [name, lane] of users) {
        lane.keep(machine.users.filter(user => user.name === name).map(user => user.session), machine.time);
        lane.lock.hidden = !lane.isThere;
    }
    for (const user of machine.users) {
        const lane = laneOfUser(user.name);
        lane.show(user.session, lane.isThere ? machine.time : 0, user.locked ? "locked" : "");
        lane.lock.hidden = false;
        lane.lock.value = `${user.locked ? "unlock" : "lock"} ${user.session}`;
        lane.lock.textContent = user.locked ? "Unlock" : "Lock";
    }
});

// -- Events

const timeOfDay = new Intl.DateTimeFormat("de", {timeStyle: "medium"});

on("opened", () => log.replaceChildren());
on("arrival", arrival => {
    log.prepend(make("li", {}, make("time", {}, timeOfDay.format(arrival.time)), make("b", {}, arrival.what), " ",
                     arrival.name, " ", make("span", {class: "muted"}, arrival.note)));
    while (log.children.length > 200) log.lastChild.remove();
});
