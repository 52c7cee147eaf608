// The chat with the customer, with the events of the session in between.
import {addPanel, clock, make} from "./panels.js";
import {on} from "./service.js";
import {act, isFromCustomer, keepApart, me, sessions, shortName, tellNews, watch} from "./sessions.js";
import {onKey} from "./shortcuts.js";

const panel = addPanel("side", "chat", "Chat");
const lines = make("ol", {"aria-live": "polite"});
const input = make("textarea", {rows: 1, "aria-label": "Message"});
panel.body.append(make("div", {class: "lines"}, lines), input);
keepApart(input);

// The chat's text for each event. Other events are not shown.
const texts = {
    CustomerConnected: () => "The customer is here.",
    PickedUp: ({technician_name}) => `${technician_name} helps.`,
    Transferred: ({technician_name}) => `${technician_name} has taken over.`,
    RecordingStarted: () => "The customer knows that this is recorded.",
    RecordingStopped: () => "This is no longer recorded.",
    Ended: ({reason}) => reason === "CustomerEndedTheSession" ? "The customer has ended the session." : "The session is over.",
    RemoteAccessEventPayload: ({event_type}) => ({
        Started: "The customer shares the screen.",
        Ended: "The customer no longer shares the screen.",
        Paused: "The customer has paused sharing.",
        Resumed: "The customer shares the screen again.",
    })[event_type],
};

function lineOf({event_type, event, time}) {
    const at = make("time", {}, clock(time));
    if (event_type === "ChatMessageReceived") {
        const isOwn = event.source === "Technician";
        const sender = isOwn && event.sender_name !== me.name ? make("b", {}, event.sender_name) : "";
        return make("li", {class: isOwn ? "own" : "theirs"}, sender, make("p", {}, event.text), at);
    }
    const text = texts[shortName(event_type)]?.(event);
    return text ? make("li", {class: "happening"}, text) : "";
}

// Remember the shown lines, so that a long chat is not rebuilt for each new one.
let shown = {};
watch(session => {
    panel.show(!!session);
    if (!session) return;
    if (shown.events !== session.events) {
        lines.replaceChildren();
        shown = {events: session.events, count: 0};
    }
    lines.append(...session.events.slice(shown.count).map(lineOf));
    shown.count = session.events.length;

    const canWrite = ["picked up", "on hold"].includes(session.stage) && session.technician === me.name;
    input.disabled = !canWrite;
    input.placeholder = canWrite ? "Write to the customer" : session.stage === "ended" ? "" : "Pick up to write";
});

on("happened", ({session, it}) => isFromCustomer(it) && tellNews(panel, sessions.get(session)));

input.onkeydown = async event => {
    if (event.key !== "Enter" || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    const text = input.value.trim();
    if (!text) return;
    input.value = "";
    lines.parentElement.scrollTop = 0;
    if (!await act("chat", text)) input.value = text;
};

onKey("c", input, () => input.focus());
