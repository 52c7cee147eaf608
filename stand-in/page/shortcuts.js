// Keys that press buttons while nobody is typing. Each button shows its own.
import {make} from "./panels.js";

const buttons = new Map();

export function shortcut(key, button) {
    buttons.set(key, button);
    button.append(" ", make("kbd", {}, key.toUpperCase()));
    button.setAttribute("aria-keyshortcuts", key);
    return button;
}

document.addEventListener("keydown", event => {
    const isTyping = event.target.matches("input, textarea, select, [contenteditable], video");
    const isElsewhere = document.querySelector("dialog[open]") || event.ctrlKey || event.altKey || event.metaKey;
    const button = buttons.get(event.key.toLowerCase());
    if (isTyping || isElsewhere || !button || button.disabled || !button.checkVisibility()) return;
    event.preventDefault();
    button.click();
});
