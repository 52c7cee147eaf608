// The connection between the page and the program.

const listeners = new Map();

// Calls the listener for each event with this name. A new page first gets events with the present state. The
// page itself adds "opened", before all of these, and "lost", when the connection has ended.
export function on(event, listener) {
    if (!listeners.has(event)) listeners.set(event, []);
    listeners.get(event).push(listener);
}

function announce(message) {
    for (const listener of listeners.get(message.event) ?? []) listener(message);
}

// Sends a command, as it can be typed: tell("answer", 503). The last argument can be any text. Returns the
// answer. Throws the reason when the command fails.
export async function tell(...words) {
    const response = await fetch("/control/", {method: "POST", body: words.join(" ")});
    const answer = (await response.text()).trimEnd();
    if (!response.ok) throw new Error(answer);
    return answer;
}

// Call this once, after all listeners were added.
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
