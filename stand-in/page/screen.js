// Shows the customer's screen.
import {addPanel, make} from "./panels.js";
import {MediaConnection} from "./media.js";
import {act, isAsked, isOfScreen, me, onCustomer, watch} from "./sessions.js";

export const {body, actions, show: showPanel} = addPanel("picture", "screen", "Screen");
export const video = make("video", {autoplay: true, playsinline: true, tabindex: 0, "aria-label": "The customer's screen"});
video.muted = true;
const why = make("span");
const here = make("button", {onclick: () => media.offer()}, "Show it here");
const reason = make("div", {class: "reason", role: "status"}, why, here);
body.append(video, reason);

const monitors = make("select", {"aria-label": "Monitor", hidden: true});
const size = make("button", {title: "Fit the picture into the window, or show it pixel by pixel"}, "100 %");
const delay = make("button", {title: "How long it takes until a change on the screen is seen here"}, "Delay");
const quality = make("span", {class: "quality", role: "img"});
actions.append(quality, monitors, delay, size);

// The session of this screen, while the technician of this window helps there.
let session;
let state = "";
let isSeen = false;
// Why the picture has stopped. Cleared when the computer reports its monitors.
let failure = "";

// After a disconnection, the customer's computer asks for a new offer when it comes back.
const signal = text => session?.isHere && act("signal", text);
export const media = new MediaConnection(video, signal, {
    state(now) {
        state = now;
        // After a short interruption, the same video continues without an event.
        isSeen = now === "connected" && video.videoWidth > 0;
        explain();
    },
    message(message) {
        if (message.name === "MonitorList") list(message);
        if (message.name === "CallQuality") judge(message.quality);
    },
});
onCustomer("MediaSessionMessage", (from, {value}) => {
    if (from.number === session?.number) media.receive(value.message);
});
const captureFailure = 2;
onCustomer("ComponentFailure", (from, {type, message}) => {
    if (from.number !== session?.number || type !== captureFailure) return;
    failure = message;
    explain();
    // This may be an old message. If there are monitors, the computer reports them again.
    if (monitors.value) media.say("SelectMonitor", {monitorId: Number(monitors.value)});
});

watch(now => {
    const isMine = now && ["picked up", "on hold"].includes(now.stage) && now.technician === me.name;
    showPanel(!!isMine);
    const before = session?.number;
    session = isMine ? now : undefined;
    if (session?.number !== before) {
        failure = "";
        media.close();
        monitors.hidden = true;
        judge(0);
        if (session) media.offer();
    }
    explain();
});

// Explains why there is no picture. The last picture is then hidden.
function explain() {
    if (!session) return;
    const login = session.statuses.LoginScreenEvent?.event;
    const elsewhere = "Another window shows this screen.";
    const text = !session.isHere ? "The computer is not connected. The picture comes back with it." :
        session.answer === "asked" ? "The customer is being asked." :
        session.stage === "on hold" ? "The session is on hold." :
        session.answer === "denied" ? "The customer does not allow it." :
        !isSeen && isAsked(session) ? "The customer is being asked, or their windows open." :
        session.isPaused ? "The customer has paused sharing the screen." :
        login === "Locked" ? "The computer is locked." :
        login === "SignedOut" ? "Nobody is signed in." :
        state === "taken" ? elsewhere :
        state === "lost" ? "The connection to the screen is lost. It is being built up again." :
        failure ? failure :
        isSeen ? "" :
        isOfScreen(session.statuses.ComponentFailure) ? session.statuses.ComponentFailure.message :
        "The screen is on its way …";
    if (why.textContent !== text) why.textContent = text;
    here.hidden = text !== elsewhere;
    reason.hidden = !text;
    // Without a picture, there is no quality to show.
    quality.hidden = !!text || !quality.title;
    delay.disabled = !!text;
    video.classList.toggle("away", !!text);
}

video.onresize = video.onplaying = () => {
    isSeen = video.videoWidth > 0;
    fit();
    explain();
};

// -- The choice of the monitor, and the size of the picture

function list({monitors: known, selectedMonitorId, primaryMonitorId}) {
    failure = "";
    explain();
    monitors.replaceChildren(...known.map(({id, name, rect}) => {
        const isAll = name === "All monitor";
        const title = isAll ? "All monitors" :
            `${name || `Monitor ${id + 1}`} · ${rect.right - rect.left} × ${rect.bottom - rect.top}`;
        return make("option", {value: id, selected: id === selectedMonitorId},
                    title + (id === primaryMonitorId && known.length > 1 ? " (main)" : ""));
    }));
    monitors.hidden = known.length < 2;
}
monitors.onchange = () => media.say("SelectMonitor", {monitorId: Number(monitors.value)});

size.onclick = () => {
    body.classList.toggle("whole");
    fit();
};
function fit() {
    const isWhole = body.classList.contains("whole");
    size.textContent = isWhole ? "Fit" : "100 %";
    video.style.width = isWhole ? `${video.videoWidth / devicePixelRatio}px` : "";
}

function judge(value) {
    const [mood, text] = [["", ""], ["bad", "The connection is bad."], ["warn", "The connection is fair."],
                          ["good", "The connection is good."]][value];
    quality.className = `quality ${mood}`;
    quality.title = quality.ariaLabel = text;
    explain();
}

// -- The delay: measured with a rectangle on the customer's screen, until it is visible here

const spot = {x: 16, y: 16, width: 48, height: 48};
const sample = new OffscreenCanvas(1, 1).getContext("2d", {willReadFrequently: true});
function brightness() {
    sample.drawImage(video, spot.x + spot.width / 2, spot.y + spot.height / 2, 1, 1, 0, 0, 1, 1);
    const [red, green, blue] = sample.getImageData(0, 0, 1, 1).data;
    return (red + green + blue) / 3;
}

delay.onclick = async () => {
    const before = brightness();
    const colour = before > 127 ? 0 : 255;
    const start = performance.now();
    if (!media.say("DrawRectangle", {...spot, red: colour, green: colour, blue: colour})) return;
    delay.disabled = true;
    // Check at each repaint of the browser, since it does not report every picture.
    while (Math.abs(brightness() - before) < 64 && performance.now() - start < 5000) {
        await new Promise(requestAnimationFrame);
    }
    const time = Math.round(performance.now() - start);
    media.say("DrawRectangle", {red: -1, green: -1, blue: -1});
    delay.textContent = time < 5000 ? `${time} ms` : "Not seen";
    delay.disabled = false;
};
