// The customer's folders, when the customer has allowed access.
import {complain, make} from "./panels.js";
import {tell} from "./service.js";
import {current, onCustomer, watch} from "./sessions.js";
import {sizeOf} from "./sizes.js";

// The customer's computer sends times in its own time zone.
const clock = new Intl.DateTimeFormat("de", {dateStyle: "medium", timeStyle: "short", timeZone: "UTC"});

// A computer with only one drive may use this name.
const titleOf = name => name === "/./" ? "/" : name;

// The computer lists its drives under this path.
const drivesPath = "/";

// For each session: the drives, the open folder, and the customer's answer.
const views = new WeakMap();
function viewOf(session) {
    if (!views.has(session)) views.set(session, {drives: [], path: "", entries: [], note: ""});
    return views.get(session);
}

const send = (session, command_type, command = {}) =>
    tell("say", session.number, "FileBrowserCommandPayload", JSON.stringify({command_type, command})).catch(complain);

function browse(session, path) {
    viewOf(session).asked = path;
    send(session, "BrowseFolder", {path});
    show(session);
}

onCustomer("FileBrowserPermission", (session, {state}) => {
    const view = viewOf(session);
    view.note = {Asking: "The customer is being asked.", Declined: "The customer has not allowed it."}[state] ?? "";
    if (state === "Granted") browse(session, view.path || drivesPath);
    else delete view.asked;
    show(current());
});

onCustomer("FolderContent", (session, {path, entries, result}) => {
    const view = viewOf(session);
    // The technician may have opened another folder meanwhile.
    if (path !== view.asked) return;
    delete view.asked;
    // The drives are visible as soon as the customer has allowed anything. So a refusal means that the
    // question is still open.
    if (path === drivesPath && result === "PermissionDenied") return send(session, "RequestPermission");
    const items = entries.map(({entry_type, entry}) => ({size: -1, modified: -1, ...entry, isFolder: entry_type === "FolderItem"}));
    if (path === drivesPath) view.drives = items.map(({name}) => name);
    view.path = path;
    view.entries = items;
    view.note = {
        PermissionDenied: "This folder may not be read.",
        Failed: "This folder can't be read.",
    }[result] ?? (items.length ? "" : "This folder is empty.");
    show(current());
});

// -- The display

const look = make("button", {onclick: () => browse(current(), drivesPath)}, "Look around");
const note = make("p", {class: "muted", role: "status"});
const way = make("nav", {"aria-label": "Folder"});
const rows = make("tbody");
const orders = {
    name: (one, other) => compareNames(one.name, other.name),
    size: (one, other) => one.size - other.size,
    modified: (one, other) => one.modified - other.modified,
};
const compareNames = new Intl.Collator(undefined, {numeric: true}).compare;
let order = "name", isDescending = false;
const headings = Object.entries({name: "Name", size: "Size", modified: "Changed"}).map(
    ([key, text]) => make("th", {scope: "col", "data-order": key}, make("button", {onclick: () => sortBy(key)}, text)));
const table = make("table", {}, make("thead", {}, make("tr", {}, ...headings)), rows);
export const folders = make("section", {class: "folders", "aria-label": "The customer's folders"},
                            make("header", {}, make("h3", {}, "On the customer's computer"), look), note, way, table);

function sortBy(key) {
    isDescending = key === order && !isDescending;
    order = key;
    shown = {};
    show(current());
}

// The names of the folders in the path, each with its own path. The name of a drive can contain slashes.
function stepsTo(path, drives) {
    if (path === drivesPath) return [];
    const drive = drives.filter(each => path.startsWith(each)).sort((one, other) => other.length - one.length)[0] ?? "";
    const steps = drive ? [[drive, drive]] : [];
    let at = drive;
    for (const name of path.slice(drive.length).split("/").filter(Boolean)) {
        at += name;
        steps.push([name, at]);
        at += "/";
    }
    return steps;
}

const within = (path, name) => path === drivesPath ? name : `${path.replace(/\/$/, "")}/${name}`;

function rowOf(session, path, {name, size, modified, isFolder}) {
    const open = () => isFolder ? browse(session, within(path, name)) : send(session, "RequestFile", {path: within(path, name)});
    return make("tr", {class: isFolder ? "folder" : ""},
                make("td", {}, make("button", {title: isFolder ? name : `Fetch ${name}`, onclick: open}, titleOf(name))),
                make("td", {}, size < 0 || isFolder ? "" : sizeOf(size)),
                make("td", {}, modified < 0 ? "" : clock.format(modified * 1000)));
}

// A long list grows while the technician scrolls.
const pageLength = 500;
let rest = [];
const end = new IntersectionObserver(([{isIntersecting}]) => isIntersecting && readOn());
function readOn() {
    end.disconnect();
    rows.append(...rest.splice(0, pageLength).map(makeRow => makeRow()));
    if (rest.length) end.observe(rows.lastElementChild);
}

let shown = {};
function show(session) {
    const isHelped = session?.stage === "picked up";
    folders.hidden = !isHelped;
    if (!isHelped) return;
    const view = viewOf(session);
    const {path, drives, entries} = view;
    const hasKeyboard = [look, way, rows].some(part => part.contains(document.activeElement));
    look.hidden = !!path;
    way.hidden = table.hidden = !path;
    note.textContent = view.asked && path ? "Is being read…" : view.note;
    if (shown.entries === entries) return;
    shown = {entries};

    const steps = [["Drives", drivesPath], ...stepsTo(path, drives)];
    way.replaceChildren(...steps.map(([name, to]) => make("button", {"aria-current": to === path && "true", onclick: () => browse(session, to)}, titleOf(name))));
    for (const heading of headings)
        heading.ariaSort = heading.dataset.order !== order ? "none" : isDescending ? "descending" : "ascending";
    const sorted = entries.toSorted((one, other) => other.isFolder - one.isFolder || (isDescending ? -1 : 1) * orders[order](one, other));
    rest = sorted.map(entry => () => rowOf(session, path, entry));
    rows.replaceChildren();
    readOn();
    // The pressed button is gone, so the keyboard needs a new place.
    if (hasKeyboard) way.lastElementChild.focus();
}
watch(show);
