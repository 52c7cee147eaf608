// The technician's mouse and keyboard on the customer's screen.
import {make} from "./panels.js";
import {latest, paste} from "./clipboard.js";
import {modifiers, transportKeys} from "./keys.js";
import {actions, body, media, video} from "./screen.js";
import {current, mayChange, watch} from "./sessions.js";

// This field has the keyboard while the picture is in use: input methods and pasting only work in a text
// field.
const field = make("textarea", {class: "keys", "aria-label": "Keys for the customer's computer", autocapitalize: "off",
                                autocomplete: "off", spellcheck: "false", tabindex: -1});
body.append(field);
const enter = () => field.focus({preventScroll: true});

// In the field, Tab belongs to the customer. So Tab skips the picture, and other keys lead in and out.
video.onkeydown = event => {
    if (event.key !== "Enter") return;
    event.preventDefault();
    enter();
};
const isWayOut = ({code, ctrlKey, altKey}) => code === "Home" && ctrlKey && altKey;
const inside = make("span", {class: "inside", role: "status"});
document.getElementById("screen-title").append(inside);
field.onfocus = () => inside.textContent = "Ctrl+Alt+Home leaves it";
video.ariaDescription = "Return takes your keys into it. Ctrl+Alt+Home leads out again.";

const secure = make("button", {title: "What no program can press: it takes the client's service"}, "Ctrl+Alt+Del");
secure.onclick = () => mayChange() && media.say("CtrlAltDel");
const full = make("button", {title: "All keys are then the customer's, also those of the browser. Hold Esc to leave."}, "Full screen");
full.onclick = async () => {
    await body.requestFullscreen();
    await navigator.keyboard?.lock();
    enter();
};
actions.append(secure, full);

// Explains why mouse and keys have no effect. The text lies over the picture: beside it, it would move the
// picture under the mouse.
const rest = make("p", {class: "notice warn rest", role: "status", hidden: true});
body.append(rest);
watch(session => {
    const control = session?.statuses.RemoteControlState;
    const text = control?.state_type === "RemoteControlPaused" && {
        InputFailure: "The window in front takes no input from here.",
        PermissionQuestion: "Mouse and keys rest while the customer is being asked, or their windows open.",
        CustomerControlling: "The customer is using the mouse.",
    }[control.state.reason];
    rest.hidden = !text;
    if (text) rest.textContent = text;
});

// -- The order of keys and pasted texts

// A pasted text takes longer than typed keys, since it goes through the servers. Keys that follow wait until
// it has arrived.
let waiting = [];
let isPasting = false;
const longestPasteMs = 5000;

function inTurn(step) {
    waiting.push(step);
    while (!isPasting && waiting.length) waiting.shift()();
}
const say = (name, values) => inTurn(() => media.say(name, values));

const pasteInTurn = text => inTurn(async () => {
    isPasting = true;
    const {id} = current();
    const isDone = media.nextPing();
    if (await paste(text)) await Promise.race([isDone, new Promise(resolve => setTimeout(resolve, longestPasteMs))]);
    isPasting = false;
    // Keys for another customer are dropped.
    if (current()?.id !== id) waiting = [];
    inTurn(() => {});
});

// -- The mouse

// The codes for press and release, by the browser's number of the button.
const buttons = [[1, 2], [7, 8], [4, 5]];
const pressed = new Set();
let place;

// The position in the picture, from -1 to 1. The picture may have a margin in its element.
function locate({clientX, clientY}) {
    const box = video.getBoundingClientRect();
    const scale = Math.min(box.width / video.videoWidth, box.height / video.videoHeight);
    const along = (position, start, size, length) =>
        ((position + 0.5 - start - (size - length * scale) / 2) / scale / length) * 2 - 1;
    return {x: along(clientX, box.left, box.width, video.videoWidth), y: along(clientY, box.top, box.height, video.videoHeight)};
}
const isInside = ({x, y}) => Math.abs(x) <= 1 && Math.abs(y) <= 1;
const clamp = value => Math.max(-1, Math.min(1, value));

function sayMouse(action, event) {
    const here = locate(event);
    // While a button is held, the mouse can leave the picture. The position then stays at the edge.
    if (!isInside(here) && pressed.size === 0) return;
    place = {x: clamp(here.x), y: clamp(here.y)};
    say("MouseEvent", {action, position: place});
}

video.onmousedown = event => {
    event.preventDefault();
    enter();
    if (!buttons[event.button] || !isInside(locate(event))) return;
    pressed.add(event.button);
    sayMouse(buttons[event.button][0], event);
};
addEventListener("mousemove", event => {
    if (event.target === video || pressed.size) sayMouse(0, event);
});
addEventListener("mouseup", event => {
    if (!pressed.has(event.button)) return;
    sayMouse(buttons[event.button][1], event);
    pressed.delete(event.button);
});
video.oncontextmenu = event => event.preventDefault();

// A message turns the customer's wheel by half a notch.
const halfNotch = 60;
let turned = 0;
video.addEventListener("wheel", event => {
    event.preventDefault();
    const turn = -event.wheelDeltaY;
    if (Math.sign(turn) !== Math.sign(turned)) turned = 0;
    for (turned += turn; Math.abs(turned) >= halfNotch; turned -= Math.sign(turned) * halfNotch)
        say("MouseEvent", {action: 10, position: place, wheelDelta: Math.sign(turned)});
}, {passive: false});

// -- The keyboard

// For each held key, the function that releases it.
const held = new Map();

function press(code, character, modifier) {
    const key = transportKeys.get(code);
    if (character) {
        const change = isDown => say("KeyboardEvent", {action: 4 + isDown, key, character, modifier});
        change(1);
        held.set(code, () => change(0));
    } else if (key) {
        say("TransportKeyEvent", {keyCode: key});
        held.set(code, () => say("TransportKeyEvent", {keyCode: key, released: true}));
    }
}

function release(code) {
    held.get(code)?.();
    held.delete(code);
}

function releaseAll() {
    for (const code of held.keys()) release(code);
    for (const button of pressed) say("MouseEvent", {action: buttons[button][1], position: place});
    pressed.clear();
}

// Corrects modifiers that were pressed or released outside of the page. Otherwise a shortcut could be a
// different one.
function matchModifiers(event) {
    for (const property of ["altKey", "shiftKey", "ctrlKey", "metaKey"]) {
        const codes = [...modifiers].filter(([, [, name]]) => name === property).map(([code]) => code);
        if (!event[property]) codes.forEach(release);
        else if (!codes.some(code => held.has(code))) press(codes[0]);
    }
}

function isWriting(event) {
    const isAlone = !event.ctrlKey && !event.altKey && !event.metaKey;
    return [...event.key].length === 1 && (isAlone || event.getModifierState("AltGraph"));
}

field.onkeydown = event => {
    const {code, key} = event;
    if (isWayOut(event)) {
        event.preventDefault();
        return video.focus({preventScroll: true});
    }
    // The field receives the text of these keys.
    if (event.isComposing || key === "Dead" || key === "Process") return;
    const isPaste = (event.ctrlKey || event.metaKey) && key.toLowerCase() === "v" || event.shiftKey && key === "Insert";
    if (isPaste && !latest.isTheirs) return;
    event.preventDefault();
    // AltGr only selects a character, which arrives separately. Windows also presses Ctrl with it.
    if (key === "AltGraph") return release("ControlLeft");
    if (isWriting(event)) {
        const modifier = [...modifiers].reduce((all, [name, [bit, property]]) =>
            held.has(name) || name.endsWith("Left") && event[property] ? all | bit : all, 0);
        return press(code, key.codePointAt(0), modifier);
    }
    if (!modifiers.has(code)) matchModifiers(event);
    if (event.ctrlKey && /^[cx]$/i.test(key)) latest.isTheirs = true;
    press(code);
};
field.onkeyup = event => {
    event.preventDefault();
    release(event.code);
};
// Outside of the field, released keys are not noticed.
field.onblur = () => {
    inside.textContent = "";
    releaseAll();
};
addEventListener("pagehide", releaseAll);
addEventListener("blur", () => latest.isTheirs = false);
for (const kind of ["copy", "cut"]) {
    document.addEventListener(kind, ({isTrusted}) => {
        // A copy without a selection changes nothing.
        if (!isTrusted || getSelection().toString()) latest.isTheirs = false;
    });
}

// Release held keys before sending text. Otherwise the text would become a shortcut.
function write() {
    for (const code of modifiers.keys()) release(code);
    for (const character of field.value) {
        if (character === "\n") {
            press("Enter");
            release("Enter");
        } else {
            say("CharacterEvent", {text: character});
        }
    }
    field.value = "";
}
field.oninput = event => event.isComposing || write();
field.addEventListener("compositionend", write);

field.onpaste = event => {
    event.preventDefault();
    releaseAll();
    const text = event.clipboardData.getData("text/plain");
    if (text) pasteInTurn(text);
};
