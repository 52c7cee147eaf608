// The two roads between the page and the service.

const listeners = new Map();

// Calls the listener with each event of that name: an object, as the service has told it. A page that opens first
// gets the events that say how things stand. The page itself adds two: "opened", before these, after which
// everything comes anew, and "lost", when the service has gone.
export function on(event, listener) {
    if (!listeners.has(event)) listeners.set(event, []);
    listeners.get(event).push(listener);
}

function announce(message) {
    for (const listener of listeners.get(message.event) ?? []) listener(message);
}

// Gives the service a command, as it can be typed: tell("answer", 503). The last argument may be any text.
// Returns the answer; throws with the reason when the command can't be followed.
export async function tell(...words) {
    const response = await fetch("/control/", {method: "POST", body: words.join(" ")});
    const answer = (await response.text()).trimEnd();
    if (!response.ok) throw new Error(answer);
    return answer;
}

// To be called once, when all listeners are there.
export function connect() {
    let isOpen = false;
    const socket = new WebSocket(`ws://${location.host}/page/events`);
    socket.onopen = () => {
        isOpen = true;
        announce({event: "opened"});
    };
    socket.onmessage = message => announce(JSON.parse(message.data));
    socket.onclose = () => {
        if (isOpen) announce({event: "lost"});
        setTimeout(connect, 500);
    };
}
