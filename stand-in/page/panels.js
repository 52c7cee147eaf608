// The parts of panels.

// Makes an element: make("button", {class: "quiet", onclick: lock}, "Lock").
export function make(tag, attributes = {}, ...children) {
    const element = document.createElement(tag);
    for (const [name, value] of Object.entries(attributes)) {
        if (name.startsWith("on")) element[name] = value;
        else if (value === true) element.setAttribute(name, "");
        else if (value !== false && value !== undefined) element.setAttribute(name, value);
    }
    element.append(...children);
    return element;
}

// Updates the content of an element. Children with the same key stay, or with the same position if there are
// no keys. A technician may be about to click them.
export function refill(element, ...wanted) {
    const keyOf = (node, place) => node.dataset?.key ?? place;
    const known = new Map([...element.childNodes].map((node, place) => [keyOf(node, place), node]));
    const all = wanted.map((node, place) => renew(known.get(keyOf(node, place)), node));
    if (all.length === element.childNodes.length && all.every((node, place) => node === element.childNodes[place])) return;
    const focused = document.activeElement;
    element.replaceChildren(...all);
    if (element.contains(focused)) focused.focus({preventScroll: true});
}

function renew(old, node) {
    if (old?.nodeName !== node.nodeName) return node;
    if (node.nodeType === Node.TEXT_NODE) {
        if (old.data !== node.data) old.data = node.data;
        return old;
    }
    for (const {name} of [...old.attributes]) if (!node.hasAttribute(name)) old.removeAttribute(name);
    for (const {name, value} of node.attributes) if (old.getAttribute(name) !== value) old.setAttribute(name, value);
    old.onclick = node.onclick;
    refill(old, ...node.childNodes);
    return old;
}

// A double click belongs to the element of its first click. After that click, another button or the
// customer's screen may be under the mouse.
let clicked;
document.addEventListener("mousedown", event => {
    if (event.detail < 2 || !clicked || event.target.closest("button") === clicked) return;
    event.preventDefault();
    event.stopImmediatePropagation();
}, {capture: true});
document.addEventListener("click", event => {
    const button = event.target.closest("button");
    if (event.detail < 2) clicked = button;
    else if (button !== clicked) event.stopImmediatePropagation();
}, {capture: true});

// Adds a panel to a place of the page: "customers" on the left, "session" above the largest place, "picture"
// in it, "side" on the right with tabs, or "machine". Returns:
//
//     body, actions   elements to fill. The actions are beside the title.
//     show(isShown)   shows or hides the panel
//     select()        brings the panel to the front of its tabs. The document then gets an event "front".
//     mark()          shows a dot on the tab until the panel comes to the front
//     unmark()        removes the dot, and returns whether there was one
export function addPanel(place, name, title) {
    const heading = make("h2", {id: `${name}-title`}, title);
    const actions = make("div", {class: "actions"});
    const body = make("div", {class: "body"});
    const panel = make("section", {id: name, class: "panel", "aria-labelledby": heading.id},
                       make("header", {}, heading, actions), body);
    const home = document.getElementById(place);
    home.append(panel);
    if (!home.classList.contains("tabbed")) {
        return {body, actions, show: isShown => panel.hidden = !isShown, select() {}, mark() {}, unmark: () => false};
    }

    const tabs = home.querySelector("[role=tablist]") ?? make("div", {role: "tablist", onkeydown: moveAlong});
    home.prepend(tabs);
    const note = make("span", {class: "note", hidden: true}, "•");
    const tab = make("button", {role: "tab", "aria-controls": name, onclick: () => select(tab)}, title, note);
    tabs.append(tab);
    panel.setAttribute("role", "tabpanel");
    selectAny(tabs);
    return {
        body, actions,
        show(isShown) {
            tab.hidden = !isShown;
            selectAny(tabs);
        },
        select: () => select(tab),
        mark: () => note.hidden = panel.checkVisibility(),
        unmark() {
            const wasNews = !note.hidden;
            note.hidden = true;
            return wasNews;
        },
    };
}

function select(chosen) {
    for (const tab of chosen.parentElement.children) {
        tab.ariaSelected = tab === chosen;
        tab.tabIndex = tab === chosen ? 0 : -1;
        document.getElementById(tab.getAttribute("aria-controls")).hidden = tab !== chosen;
    }
    chosen.querySelector(".note").hidden = true;
    document.dispatchEvent(new Event("front"));
}

function selectAny(tabs) {
    const shown = [...tabs.children].filter(tab => !tab.hidden);
    tabs.parentElement.hidden = shown.length === 0;
    if (shown.length > 0) select(shown.find(tab => tab.ariaSelected === "true") ?? shown[0]);
}

function moveAlong(event) {
    const step = {ArrowLeft: -1, ArrowRight: 1}[event.key];
    if (!step) return;
    const shown = [...event.currentTarget.children].filter(tab => !tab.hidden);
    const next = shown.at((shown.indexOf(document.activeElement) + step) % shown.length);
    select(next);
    next.focus();
}

// Copies a text into the technician's clipboard. The page is notified, as after Ctrl+C.
export async function copy(text) {
    await navigator.clipboard.writeText(text);
    document.dispatchEvent(new Event("copy"));
}

const timeOfDay = new Intl.DateTimeFormat("de", {timeStyle: "short"});
export const clock = seconds => timeOfDay.format(seconds * 1000);

// Shows for some seconds why an action has failed.
export function complain(error) {
    const note = make("div", {class: "complaint", role: "alert"}, error.message);
    document.body.append(note);
    setTimeout(() => note.remove(), 6000);
}
