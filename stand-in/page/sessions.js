// The support sessions, and the one that the page shows.
import {complain} from "./panels.js";
import {on, tell} from "./service.js";

// By number: the state of a session, its events, and the latest statuses of its client.
export const sessions = new Map();

let chosen = Number(location.hash.slice(1));
export const current = () => sessions.get(chosen);

export function choose(number) {
    chosen = number;
    history.replaceState(null, "", `#${number}`);
    announce();
}

// Calls the listener when the page shows another session, or when the shown one has changed.
const watchers = [];
export const watch = watcher => watchers.push(watcher);
const announce = () => watchers.forEach(watcher => watcher(current()));

// Calls the listener for a client's message: onCustomer("ClipboardChanged", (session, {text}) => ...). The
// names are those of src/session/protocol/backend.fbs.
export function onCustomer(kind, listener) {
    on("customer", ({session, message}) => {
        const [said, value] = unwrap(message);
        if (said === kind) listener(sessions.get(session), value);
    });
}

// Some names in the schema are long. Their last part is enough.
export const shortName = name => name.split("_").at(-1);

// Only one type of failure does not concern the picture.
export const isOfScreen = failure => !!failure && failure.type !== 1;

export const isFromCustomer = ({event_type, event}) => event_type === "ChatMessageReceived" && event.source === "Customer";

function unwrap({payload_type, payload}) {
    const part = ["event", "status", "response"].find(name => `${name}_type` in payload);
    return part ? [shortName(payload[`${part}_type`]), payload[part] ?? {}] : [payload_type, payload];
}

// Sends a command for the shown session: act("chat", text). Returns whether it was successful.
export async function act(command, ...words) {
    try {
        await tell(command, chosen, ...words);
        return true;
    } catch (error) {
        complain(error);
        return false;
    }
}

export const isAsked = ({statuses}) => statuses.RemoteControlState?.state.reason === "PermissionQuestion";

// Whether the customer allows changes. After a refusal or during a pause, the computer ignores most orders
// without an answer, so the page explains it.
export function mayChange() {
    const {answer, isPaused, statuses} = current();
    const reason = answer === "denied" ? "The customer does not allow remote control." :
        isAsked({statuses}) ? "The customer is being asked, or their windows open." :
        isPaused ? "The customer has paused sharing the screen." : "";
    if (reason) complain(new Error(`${reason} Until that changes, this can't be done.`));
    return !reason;
}

// A text that the technician has begun to write belongs to the customer who was shown then. It is kept for
// that customer.
export function keepApart(...fields) {
    const drafts = new Map();
    let shown;
    watch(session => {
        if (session?.id === shown) return;
        drafts.set(shown, fields.map(field => field.value));
        shown = session?.id;
        fields.forEach((field, index) => field.value = drafts.get(shown)?.[index] ?? "");
    });
}

// The panels with news, by session. Their dots are visible while the page shows the session.
const news = new Map();
export function tellNews(panel, session) {
    news.set(session.id, (news.get(session.id) ?? new Set()).add(panel));
    if (session === current()) panel.mark();
}
let shownId;
watch(session => {
    if (session?.id === shownId) return;
    const before = news.get(shownId) ?? new Set();
    for (const panel of before) if (!panel.unmark()) before.delete(panel);
    shownId = session?.id;
    news.get(shownId)?.forEach(panel => panel.mark());
});

// The technician's name. Two windows can have different technicians, and each keeps its name.
sessionStorage.technician ??= localStorage.technician ?? "Alex";
export const me = {
    get name() {
        return sessionStorage.technician;
    },
    set name(name) {
        sessionStorage.technician = localStorage.technician = name;
        announce();
    },
};

const isOpen = session => session && session.stage !== "ended";

on("sessions", ({all}) => {
    sessions.clear();
    for (const session of all) {
        const statuses = Object.values(session.statuses).map(unwrap);
        sessions.set(session.number, {...session, statuses: Object.fromEntries(statuses)});
    }
    if (!current()) chosen = (all.findLast(isOpen) ?? all.at(-1))?.number;
    announce();
});
on("session", state => {
    const session = sessions.get(state.number) ?? {events: [], statuses: {}};
    sessions.set(state.number, Object.assign(session, state));
    // A new session replaces a finished one on the page, but never an open one.
    if (isOpen(state) && !isOpen(current())) choose(state.number);
    else announce();
});
on("happened", ({session, it}) => sessions.get(session).events.push(it));
on("customer", ({session, message}) => {
    const [kind, value] = unwrap(message);
    const known = sessions.get(session);
    // Statuses from before a new connection are obsolete.
    if (kind === "ConnectToSession") known.statuses = {};
    // Delete the old entry first, so that the latest status is the last one.
    delete known.statuses[kind];
    known.statuses[kind] = value;
    // This status comes every second, and only one panel uses it.
    if (kind !== "SystemInformation") announce();
});
