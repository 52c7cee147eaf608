// Keys that press buttons while nobody is typing. Each button shows its own; of those that share one, the visible counts.
import {make} from "./panels.js";

const buttons = [];

export function shortcut(key, button) {
    buttons.push(button);
    button.append(" ", make("kbd", {}, key.toUpperCase()));
    button.setAttribute("aria-keyshortcuts", key);
    return button;
}

document.addEventListener("keydown", event => {
    const isTyping = event.target.matches("input, textarea, select, [contenteditable], video");
    if (isTyping || document.querySelector("dialog[open]") || event.ctrlKey || event.altKey || event.metaKey) return;
    const isMeant = button => button.getAttribute("aria-keyshortcuts") === event.key.toLowerCase();
    const button = buttons.find(each => isMeant(each) && !each.disabled && each.checkVisibility());
    if (!button) return;
    event.preventDefault();
    button.click();
});
