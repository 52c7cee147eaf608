// Keys that select a place while the technician is not typing. When places share a key, the visible one
// counts.
import {make} from "./panels.js";

const places = [];

export function onKey(key, element, go) {
    places.push({element, go});
    element.setAttribute("aria-keyshortcuts", key);
}

// The key presses the button. The button shows the key.
export function shortcut(key, button) {
    onKey(key, button, () => button.click());
    button.append(" ", make("kbd", {}, key.toUpperCase()));
    return button;
}

// A key only counts when no other key follows at once: the technician may have begun to write without
// selecting the chat.
const pauseMs = 250;
let waiting;

document.addEventListener("keydown", event => {
    clearTimeout(waiting);
    const isTyping = event.target.matches("input, textarea, select, [contenteditable], video");
    if (isTyping || document.querySelector("dialog[open]") || event.ctrlKey || event.altKey || event.metaKey) return;
    const isMeant = element => element.getAttribute("aria-keyshortcuts") === event.key.toLowerCase();
    const place = places.find(({element}) => isMeant(element) && !element.disabled && element.checkVisibility());
    if (!place) return;
    event.preventDefault();
    waiting = setTimeout(place.go, pauseMs);
});
