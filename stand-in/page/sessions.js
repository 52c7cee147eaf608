// The support sessions, as the service tells them, and the one that the page shows.
import {complain} from "./panels.js";
import {on, tell} from "./service.js";

// By number: what the service says of a session, its events, and the client's latest statuses.
export const sessions = new Map();

let chosen = Number(location.hash.slice(1));
export const current = () => sessions.get(chosen);

export function choose(number) {
    chosen = number;
    history.replaceState(null, "", `#${number}`);
    announce();
}

// Calls the listener whenever the page shows another session or this one has changed, with the session if there is one.
const watchers = [];
export const watch = watcher => watchers.push(watcher);
const announce = () => watchers.forEach(watcher => watcher(current()));

// Calls the listener with what a client says: onCustomer("ClipboardChanged", (session, {text}) => ...). The names are
// those of src/session/protocol/backend.fbs.
export function onCustomer(kind, listener) {
    on("customer", ({session, message}) => {
        const [said, value] = unwrap(message);
        if (said === kind) listener(sessions.get(session), value);
    });
}

// Some have long names in their schema, of which the last part is enough.
export const shortName = name => name.split("_").at(-1);

// Of the failures that a client reports, one type has nothing to do with the picture.
export const isOfScreen = failure => !!failure && failure.type !== 1;

export const isFromCustomer = ({event_type, event}) => event_type === "ChatMessageReceived" && event.source === "Customer";

function unwrap({payload_type, payload}) {
    const part = ["event", "status", "response"].find(name => `${name}_type` in payload);
    return part ? [shortName(payload[`${part}_type`]), payload[part] ?? {}] : [payload_type, payload];
}

// Does something in the session that the page shows: act("chat", text). Returns whether it could be done.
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

// Whether the computer lets itself be changed. It obeys nobody whose customer has said no or has paused, mostly without
// a word: then the page says why nothing happens.
export function mayChange() {
    const {answer, isPaused, statuses} = current();
    const reason = answer === "denied" ? "The customer does not allow remote control." :
        isAsked({statuses}) ? "The customer is being asked, or their windows open." :
        isPaused ? "The customer has paused sharing the screen." : "";
    if (reason) complain(new Error(`${reason} Until that changes, this can't be done.`));
    return !reason;
}

// What somebody has begun to write is for the customer whom the page showed then, and waits there.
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

// The panels with news of a session, by its id. They have their dots while the page shows it.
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

// Who sits here. Two windows can play two technicians: each keeps the name that it began with.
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
    // A new one takes the place of one that is over, never that of somebody who is being helped.
    if (isOpen(state) && !isOpen(current())) choose(state.number);
    else announce();
});
on("happened", ({session, it}) => sessions.get(session).events.push(it));
on("customer", ({session, message}) => {
    const [kind, value] = unwrap(message);
    const known = sessions.get(session);
    // What a client said before it came back holds no longer.
    if (kind === "ConnectToSession") known.statuses = {};
    // The latest is the last.
    delete known.statuses[kind];
    known.statuses[kind] = value;
    // It comes every second, and only its own view has a use for it.
    if (kind !== "SystemInformation") announce();
});
