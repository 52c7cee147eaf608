// The files that the technician and the customer send each other.
import {folders} from "./folders.js";
import {filesOf, isOver} from "./known-files.js";
import {addPanel, complain, make, refill} from "./panels.js";
import {on} from "./service.js";
import {act, current, me, sessions, shortName, tellNews, watch} from "./sessions.js";
import {sizeOf} from "./sizes.js";

const panel = addPanel("side", "files", "Files");
const chooser = make("input", {type: "file", multiple: true, class: "unseen", tabindex: -1, "aria-hidden": "true", onchange: () => {
    sendAll(chooser.files);
    chooser.value = "";
}});
const list = make("ul", {class: "transfers", "aria-live": "polite"});
const sender = make("div", {}, make("button", {onclick: () => chooser.click()}, "Send a file"),
                    make("span", {class: "muted"}, " or drop it anywhere"), chooser);
panel.body.append(sender, list, folders);

const isMine = session => session?.stage === "picked up" && session.technician === me.name;

// The received bytes of each file, as the program reports them.
const progress = new Map();
on("file", ({guid, done, size}) => {
    progress.set(guid, {done, size});
    show(current());
});

// -- From here to the customer

// Files that are not completely uploaded yet.
const leaving = new Set();

function sendAll(files) {
    for (const file of files) send(file, current().number);
}

function send(file, session) {
    const request = new XMLHttpRequest();
    const transfer = {key: crypto.randomUUID(), session, name: file.name, size: file.size, done: 0, cancel: () => request.abort()};
    leaving.add(transfer);
    request.upload.onprogress = ({loaded}) => {
        transfer.done = loaded;
        show(current());
    };
    request.onloadend = () => {
        leaving.delete(transfer);
        if (request.status !== 200 && request.status !== 0) complain(new Error(request.responseText.trim()));
        show(current());
    };
    request.onerror = () => complain(new Error(`${file.name} could not be sent.`));
    request.open("PUT", `/page/files?session=${session}&name=${encodeURIComponent(file.name)}`);
    request.send(file);
    show(current());
}

const carriesFiles = event => isMine(current()) && event.dataTransfer?.types.includes("Files");
addEventListener("dragover", event => {
    if (!carriesFiles(event)) return;
    event.preventDefault();
    document.body.classList.add("takes-files");
});
addEventListener("dragleave", event => event.relatedTarget ?? document.body.classList.remove("takes-files"));
addEventListener("drop", event => {
    document.body.classList.remove("takes-files");
    if (!carriesFiles(event)) return;
    event.preventDefault();
    panel.select();
    sendAll(event.dataTransfer.files);
});

// -- From the customer to here

const save = guid => make("a", {href: `/page/files?file=${guid}`, download: ""}).click();

// Most files are saved without a click.
on("happened", ({session, it: {event_type, event}}) => {
    if (shortName(event_type) !== "FileTransferEventPayload") return;
    const from = sessions.get(session);
    if (event.event_type === "FileOffered") tellNews(panel, from);
    const file = filesOf(from).get(event.event.guid);
    if (event.event_type === "FileUploaded" && !file.isOurs && file.auto_download && isMine(from)) save(event.event.guid);
});

// -- The display

const stageTexts = {
    FileOffered: ({isOurs}) => isOurs ? "Waits for the customer" : "Is coming",
    FileUploaded: ({isOurs}) => isOurs ? "Waits for the customer" : "Is here",
    FileDownloadStarted: ({isOurs}) => isOurs ? "The customer is saving it" : "Is being saved",
    FileTransferFinished: ({isOurs}) => isOurs ? "The customer has it" : "Saved",
    FileTransferCancelled: ({canceller}) => canceller === "Technician" ? "Cancelled from here" : "Stopped at the customer's",
};
const isMoving = ({isOurs, stage}) => stage === (isOurs ? "FileDownloadStarted" : "FileOffered");

function lineOf({key, name: given, size, facts, done, actions, mood = ""}) {
    // Invisible characters could make an ".exe" look like a ".pdf".
    const name = given.replace(/[\p{Cc}\p{Cf}]/gu, "");
    const share = done === undefined ? "" : make("progress", {max: Math.max(size, 1), value: size ? done : 1, "aria-label": name});
    return make("li", {class: mood, "data-key": key}, make("b", {title: name}, name), make("span", {class: "muted"}, facts),
                make("span", {class: "actions"}, ...actions), share);
}

function lineOfKnown(session, [guid, file]) {
    // An offer has the size in whole kilobytes only.
    const exact = progress.get(guid), {done = 0, size = file.size_kib * 1024} = exact ?? {};
    const length = exact || size ? sizeOf(size) : "Less than 1 KB";
    const isHere = !file.isOurs && ["FileUploaded", "FileDownloadStarted", "FileTransferFinished"].includes(file.stage);
    // After the end of the session there are no more reports on the file.
    const isLeft = session.stage === "ended" && !isOver(file);
    const stage = !isLeft ? stageTexts[file.stage](file) : isHere ? "Is here" : "Did not arrive before the end";
    return lineOf({
        key: guid, name: file.name, size, facts: `${length} · ${stage}`, done: isMoving(file) && !isLeft ? done : undefined,
        mood: file.stage === "FileTransferFinished" ? "good" : file.stage === "FileTransferCancelled" ? "bad" : "",
        actions: [isHere && make("button", {"data-key": "save", class: file.stage === "FileUploaded" ? "primary" : "", onclick: () => save(guid)}, "Save"),
                  isMine(session) && !isOver(file) && make("button", {"data-key": "cancel", onclick: () => act("cancel-file", guid)}, "Cancel")].filter(Boolean),
    });
}

function show(session) {
    sender.hidden = !isMine(session);
    panel.show(isMine(session) || session && filesOf(session).size > 0);
    if (!session) return;
    const sending = [...leaving].filter(each => each.session === session.number).map(
        each => lineOf({...each, facts: `${sizeOf(each.size)} · Is leaving`, actions: [make("button", {onclick: each.cancel}, "Cancel")]}));
    refill(list, ...sending, ...[...filesOf(session)].reverse().map(each => lineOfKnown(session, each)));
}
watch(show);
