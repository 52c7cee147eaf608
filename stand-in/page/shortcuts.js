// Keys that lead somewhere while nobody is typing. Of places that share one, the visible counts.
import {make} from "./panels.js";

const places = [];

export function onKey(key, element, go) {
    places.push({element, go});
    element.setAttribute("aria-keyshortcuts", key);
}

// Presses the button, which shows its key.
export function shortcut(key, button) {
    onKey(key, button, () => button.click());
    button.append(" ", make("kbd", {}, key.toUpperCase()));
    return button;
}

// A key counts when it stays alone. Somebody who begins a sentence beside the chat means none of them.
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
