// The technician's actions for the customer that the page shows, and their results.
import {nameOf, openSession, spaced, stageOf} from "./customers.js";
import {devices, watchDevices} from "./devices.js";
import {ask, confirm} from "./dialogs.js";
import {filesOf, isOnItsWay} from "./known-files.js";
import {addPanel, complain, copy, make} from "./panels.js";
import {act, current, isAsked, isOfScreen, mayChange, me, onCustomer, sessions, watch} from "./sessions.js";
import {shortcut} from "./shortcuts.js";

const {body, actions, show: showPanel} = addPanel("session", "session-panel", "Session");
const title = document.getElementById("session-panel-title");

// The computer is in another session, and will begin this one after it.
const isTaken = ({device}) => /OtherSessionIsInProgress/.test(devices.get(device)?.complaint);

const isMine = session => session.technician === me.name;
const isHelped = session => session.stage === "picked up" && isMine(session);

// Each button is visible while its last entry returns true.
const buttons = [
    ["p", "Pick up", "primary", () => act("pick-up", me.name), ({stage}) => stage === "arrived"],
    ["p", "Resume", "primary", () => act("resume"), session => session.stage === "on hold" && isMine(session)],
    ["p", "Take over", "primary", () => act("hand-over", me.name),
     session => ["picked up", "on hold"].includes(session.stage) && !isMine(session)],
    ["f", "Take over by force", "danger", () => act("take-over"), session => session.stage === "waiting" && isTaken(session)],
    ["r", "Ask for control", "", () => act("ask", me.name),
     session => (!session.isShared || session.isPaused) && session.answer !== "asked" && (session.stage === "arrived" || isHelped(session))],
    ["h", "Hold", "", () => act("hold"), isHelped],
    ["t", "Hand over", "", handOver, isHelped],
    ["w", "Open a page", "", openPage, session => isHelped(session) && session.isHere],
    ["o", "Record", "", () => act("record", "on"), session => isHelped(session) && !session.isRecorded],
    ["o", "Stop recording", "", () => act("record", "off"), session => isHelped(session) && session.isRecorded],
    ["e", "End", "danger", end, ({stage}) => stage !== "ended"],
    ["n", "New session", "primary", openSession, ({stage}) => stage === "ended"],
].map(([key, text, kind, onclick, isShown]) => ({isShown, button: shortcut(key, make("button", {class: kind, onclick}, text))}));
actions.append(...buttons.map(({button}) => button));

async function handOver() {
    const colleagues = new Set([...sessions.values()].map(({technician}) => technician).filter(Boolean));
    colleagues.delete(me.name);
    const name = await ask("Who takes over?", "Hand over", {placeholder: "Sam", list: [...colleagues]});
    if (name) act("hand-over", name);
}

async function openPage() {
    if (!mayChange()) return;
    const address = await ask("Which page shall open at the customer's?", "Open", {placeholder: "example.org/help"});
    if (address) act("website", /^\w+:/.test(address) ? address : `https://${address}`);
}

async function end() {
    const what = current().device ? "The computer stays within reach." : "The customer's client closes and removes itself.";
    const loss = [...filesOf(current()).values()].some(isOnItsWay) ? " Files that have not arrived yet will be lost." : "";
    if (await confirm("End this session?", what + loss, "End")) act("end");
}

// A locked screen can't be shown. This is no failure, and the page already says so.
onCustomer("ComponentFailure", (session, failure) => {
    if (!isOfScreen(failure) || !loginScreenOf(session)) complain(new Error(`${nameOf(session)}: ${failure.message}`));
});

// Returns "Locked", "SignedOut", or an empty text while a user is signed in.
function loginScreenOf({statuses}) {
    const event = statuses.LoginScreenEvent?.event ??
        (statuses.ConnectToSession?.user_session_available === false ? "Locked" : "");
    return ["Locked", "SignedOut"].includes(event) ? event : "";
}

// Warnings and notes for the technician.
function noticesOf({device, stage, isHere, answer, isPaused, statuses}) {
    if (stage === "waiting" && isTaken({device}))
        return [["warn", `Another session is running there. This one begins when it is over. ${devices.get(device).complaint}`]];
    const complaint = devices.get(device)?.complaint;
    if (stage === "waiting" && complaint) return [["bad", complaint]];
    if (stage === "ended" || stage === "waiting") return [];
    const screen = loginScreenOf({statuses});
    return [
        !isHere && ["bad", statuses.CustomerRebooting ? "The computer is restarting." : "The computer is not connected. It comes back by itself."],
        answer === "asked" && ["warn", "The customer is being asked for remote control."],
        answer === "accepted" && stage !== "picked up" && ["good", "The customer allows remote control."],
        answer === "denied" && !isAsked({statuses}) && ["bad", "The customer does not allow remote control."],
        answer === "nobody there" && stage !== "picked up" && ["warn", "Nobody has answered whether you may take control. You can go on."],
        isPaused && !isAsked({statuses}) && ["warn", "The customer has paused sharing the screen."],
        screen === "Locked" && ["warn", "The computer is locked."],
        screen === "SignedOut" && ["warn", "Nobody is signed in."],
    ].filter(Boolean);
}

const copyBy = (text, button) => copy(text).then(() => {
    const before = button.textContent;
    button.textContent = "Copied";
    setTimeout(() => button.textContent = before, 1500);
}, complain);

function invitation({pin, id}) {
    const link = `https://${location.host}/downloadApplet?session=${id}`;
    return make("div", {class: "invitation"},
                make("p", {class: "muted"}, "Your customer's PIN"),
                make("output", {}, spaced(pin)),
                make("div", {},
                     make("button", {onclick: event => copyBy(pin, event.target)}, "Copy the PIN"),
                     make("button", {onclick: event => copyBy(link, event.target)}, "Copy a link instead")));
}

let shown = "";
function show(session) {
    showPanel(!!session);
    if (!session) return;
    const {text, mood} = stageOf(session);
    title.replaceChildren(nameOf(session),
                          make("span", {class: `stage ${mood}`}, session.stage === "waiting" && !session.device ? "Has not come yet" : text),
                          session.isRecorded ? make("span", {class: "stage bad"}, "● Recorded") : "");
    for (const {button, isShown} of buttons) button.hidden = !isShown(session);

    const notices = noticesOf(session);
    const now = JSON.stringify([session.number, session.stage, notices]);
    if (now === shown) return;
    shown = now;
    body.replaceChildren(...session.stage === "waiting" && !session.device ? [invitation(session)] : [],
                         ...notices.map(([kind, notice]) => make("p", {class: `notice ${kind}`, role: "status"}, notice)));
}
watch(show);
watchDevices(() => show(current()));
