// Collects the state of a session's files from its events.
import {shortName} from "./sessions.js";

// By the session's list of events, which only grows.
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
// A file of the customer has arrived when its upload is complete, saved or not.
export const isOnItsWay = file => !isOver(file) && (file.isOurs || file.stage === "FileOffered");
