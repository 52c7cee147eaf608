// The clipboards of the customer and the technician.
import {addPanel, complain, copy, make} from "./panels.js";
import {act, current, keepApart, mayChange, onCustomer, tellNews, watch} from "./sessions.js";

const panel = addPanel("side", "clipboard", "Clipboard");

const follow = make("input", {type: "checkbox", onchange: () => act("clipboards", follow.checked ? "on" : "off")});
const theirs = make("pre", {tabindex: 0, "aria-label": "The customer's clipboard"});
const take = make("button", {onclick: () => copy(theirs.textContent).catch(complain)}, "Copy");

const ours = make("textarea", {rows: 5, placeholder: "A text to paste there", "aria-label": "Text for the customer's clipboard"});
const give = make("button", {class: "primary", onclick: async () => {
    // The field is empty after the first click of a double click.
    if (!ours.value || !mayChange() || !await share() || !await act("clipboard", ours.value)) return;
    ours.value = "";
    latest.isTheirs = true;
}}, "Put it into the customer's clipboard");

panel.body.append(make("label", {class: "choice"}, follow, "Show what the customer copies"), theirs, take,
                  make("hr"), ours, give);
keepApart(ours);
ours.onkeydown = event => {
    if (event.key === "Enter" && event.ctrlKey) give.click();
};

onCustomer("ClipboardChanged", session => tellNews(panel, session));

const isShared = session => session.events.findLast(({event_type}) => event_type === "ClipboardSyncToggled")?.event.enabled ?? false;

// The customer's computer accepts texts only while the clipboard is shared.
const share = async () => isShared(current()) || await act("clipboards", "on");

// Whether the latest copied text is the customer's. The next paste uses the latest one.
export const latest = {isTheirs: false};

// Pastes into the active program. Returns whether the text was sent.
export const paste = async text =>
    mayChange() && await share() && await act("command", "SetClipboardText", JSON.stringify({text, force_paste: true}));

watch(session => {
    const isHelped = session?.stage === "picked up";
    panel.show(isHelped);
    if (!isHelped) return;
    follow.checked = isShared(session);
    theirs.textContent = session.statuses.ClipboardChanged?.text ?? "";
    theirs.hidden = take.hidden = !theirs.textContent;
});
