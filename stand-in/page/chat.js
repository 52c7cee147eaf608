// The talk with the customer, and what has happened in between.
import {addPanel, make} from "./panels.js";
import {act, keepApart, me, shortName, watch} from "./sessions.js";
import {onKey} from "./shortcuts.js";

const {body, show: showPanel} = addPanel("side", "chat", "Chat");
const lines = make("ol", {class: "lines", "aria-live": "polite"});
const input = make("textarea", {rows: 1, "aria-label": "Message"});
body.append(lines, input);
keepApart(input);

// What the chat says of an event; of those that aren't here it says nothing.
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

const timeOfDay = new Intl.DateTimeFormat("de", {timeStyle: "short"});

function lineOf({event_type, event, time}) {
    const at = make("time", {}, timeOfDay.format(time * 1000));
    if (event_type === "ChatMessageReceived") {
        const isOwn = event.source === "Technician";
        const sender = isOwn && event.sender_name !== me.name ? make("b", {}, event.sender_name) : "";
        return make("li", {class: isOwn ? "own" : "theirs"}, sender, make("p", {}, event.text), at);
    }
    const text = texts[shortName(event_type)]?.(event);
    return text ? make("li", {class: "happening"}, text) : "";
}

// Long talks are not written anew for each line.
let shown = {};
watch(session => {
    showPanel(!!session);
    if (!session) return;
    if (shown.events !== session.events) {
        lines.replaceChildren();
        shown = {events: session.events, count: 0};
    }
    const isAtEnd = lines.scrollHeight - lines.scrollTop - lines.clientHeight < 40;
    lines.append(...session.events.slice(shown.count).map(lineOf));
    if (shown.count < session.events.length && (isAtEnd || !shown.count)) lines.scrollTop = lines.scrollHeight;
    shown.count = session.events.length;

    const canWrite = ["picked up", "on hold"].includes(session.stage) && session.technician === me.name;
    input.disabled = !canWrite;
    input.placeholder = canWrite ? "Write to the customer" : session.stage === "ended" ? "" : "Pick up to write";
});

input.onkeydown = async event => {
    if (event.key !== "Enter" || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    const text = input.value.trim();
    if (!text) return;
    input.value = "";
    if (!await act("chat", text)) input.value = text;
};

onKey("c", input, () => input.focus());
