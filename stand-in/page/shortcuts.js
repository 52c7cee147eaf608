// Keys that press buttons while nobody is typing. Each button shows its own; of those that share one, the visible counts.
import {make} from "./panels.js";

const buttons = [];

export function shortcut(key, button) {
    buttons.push(button);
    button.append(" ", make("kbd", {}, key.toUpperCase()));
    button.setAttribute("aria-keyshortcuts", key);
    return button;
}

// A key counts when it stays alone. Somebody who begins a sentence beside the chat means none of them.
const pauseMs = 250;
let waiting;

document.addEventListener("keydown", event => {
    clearTimeout(waiting);
    const isTyping = event.target.matches("input, textarea, select, [contenteditable], video");
    if (isTyping || document.querySelector("dialog[open]") || event.ctrlKey || event.altKey || event.metaKey) return;
    const isMeant = button => button.getAttribute("aria-keyshortcuts") === event.key.toLowerCase();
    const button = buttons.find(each => isMeant(each) && !each.disabled && each.checkVisibility());
    if (!button) return;
    event.preventDefault();
    waiting = setTimeout(() => button.click(), pauseMs);
});
