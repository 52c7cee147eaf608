// What a session's events tell of its files.
import {shortName} from "./sessions.js";

// By the list of a session's events, which only grows.
const known = new WeakMap();
export function filesOf({events}) {
    const state = known.get(events) ?? {count: 0, files: new Map()};
    known.set(events, state);
    for (const event of events.slice(state.count)) {
        if (shortName(event.event_type) === "FileTransferEventPayload") learn(state.files, event.event);
    }
    state.count = events.length;
    return state.files;
}

function learn(files, {event_type, event}) {
    if (event_type === "FileOffered") files.set(event.guid, {...event, isOurs: event.party === "Technician", stage: "FileOffered"});
    const file = files.get(event.guid);
    if (!file) return;
    file.stage = event_type;
    if (event_type === "FileTransferCancelled") file.canceller = event.party;
}

export const isOver = ({stage}) => stage === "FileTransferFinished" || stage === "FileTransferCancelled";
// Those of the customer's have arrived when they are here, saved or not.
export const isOnItsWay = file => !isOver(file) && (file.isOurs || file.stage === "FileOffered");
