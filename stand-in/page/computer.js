// Orders for the customer's computer, and their results.
import {confirm} from "./dialogs.js";
import {addPanel, make} from "./panels.js";
import {act, current, keepApart, mayChange, onCustomer, tellNews, watch} from "./sessions.js";

const panel = addPanel("side", "computer", "Actions");
const command = (name, values = {}) => act("command", name, JSON.stringify(values));

// Each row has the buttons of an order, and the latest answer of the computer.
const rows = new Map();

function addRow(title, ...buttons) {
    const status = make("p", {class: "muted", role: "status"});
    panel.body.append(make("section", {"aria-label": title}, make("h3", {}, title), make("div", {class: "buttons"}, ...buttons), status));
    rows.set(title, status);
}

// Each kind of status belongs to a row, which shows it with its own text.
function tell(kind, title, textOf) {
    onCustomer(kind, session => tellNews(panel, session));
    watch(session => {
        const status = session?.statuses[kind];
        // After a reconnection, old statuses are gone.
        rows.get(title).textContent = status ? textOf(status, session) : "";
    });
    // The result of the last order is not the answer to a new one.
    rows.get(title).previousSibling.addEventListener("click", ({target}) => {
        if (!target.closest("button")) return;
        delete current().statuses[kind];
        rows.get(title).textContent = "";
    });
}

// -- Administrator rights

const rights = "Administrator rights";
const user = make("input", {placeholder: "User, if the customer has no such rights", "aria-label": "Administrator's name", autocomplete: "off"});
const password = make("input", {type: "password", placeholder: "Password", "aria-label": "Administrator's password", autocomplete: "off"});
const elevate = make("form", {onsubmit: event => {
    event.preventDefault();
    if (!mayChange()) return;
    command("ServiceModeRequest", {username: user.value.trim(), password: password.value});
    password.value = "";
}}, user, password, make("button", {}, "Ask for them"));
addRow(rights, elevate);
tell("ServiceStatus", rights, ({state_type, state}) => ({
    CredentialsNeeded: {
        WrongCredentials: "The name or the password is wrong.",
        NotAnAdministrator: "This user is no administrator.",
    }[state?.reason] ?? "It takes an administrator's name and password.",
    WaitingForCustomerToAcceptUAC: "The customer is being asked.",
    ElevationStarted: "The client comes back with administrator rights.",
    ElevationFailed: state?.customer_declined ? "The customer has declined." : "It did not work.",
    AlreadyElevated: "They are there.",
})[state_type]);

// -- Restart

const confirmRestart = async () => mayChange() && await confirm("Restart the computer?", "The session goes on afterwards.", "Restart") &&
    act("say", "RebootRequest", "{}");
addRow("Restart", make("button", {onclick: confirmRestart}, "Restart the computer"));

// -- Unattended access

addRow("Unattended access", make("button", {onclick: () => act("install-agent")}, "Install it"));
tell("UnattendedInstallStatus", "Unattended access", ({status}) => ({
    Started: "The customer agrees, and the installer is on its way.",
    Installed: "The installer runs. The computer then stands in the list at the left.",
})[status] ?? "It was not installed.");

// -- Signing in

const key = make("input", {type: "password", placeholder: "Credential key", "aria-label": "Credential key", autocomplete: "off"});
// The latest attempt to sign in, by session. The computer does not report a failure.
const attempts = new Map();
async function attempt(text, ...words) {
    const {id} = current();
    // Store this first: a quick answer deletes it again.
    attempts.set(id, text);
    if (!await command(...words)) attempts.delete(id);
    show(current());
}
const sendKey = make("form", {onsubmit: event => {
    event.preventDefault();
    const credential = key.value;
    key.value = "";
    attempt("The key has been sent. If it is the right one, a user can be signed in here.",
            "CheckVDKV4StoredCredentials", {credential});
}}, key, make("button", {}, "Send the key"));
const signIn = make("button", {disabled: true, onclick: () => mayChange() &&
    attempt("The user is being signed in. If nothing happens, the stored password is not the right one.",
            "InjectVDKV4Credentials")}, "Sign in");
addRow("Locked screen", sendKey, signIn);
const isAway = ({LoginScreenEvent, ConnectToSession}) =>
    LoginScreenEvent ? ["Locked", "SignedOut"].includes(LoginScreenEvent.event) : ConnectToSession?.user_session_available === false;
for (const kind of ["V4CredentialsAvailable", "V4CredentialsUnavailable", "AutologonStatus", "LoginScreenEvent"]) {
    onCustomer(kind, session => {
        tellNews(panel, session);
        attempts.delete(session.id);
        show(current());
    });
}
function show(session) {
    const statuses = session?.statuses ?? {};
    // The later one of two statuses counts.
    const latest = Object.keys(statuses).findLast(kind => kind.startsWith("V4Credentials"));
    const who = latest === "V4CredentialsAvailable" && isAway(statuses) ? statuses[latest] : undefined;
    signIn.disabled = !who;
    rows.get("Locked screen").textContent =
        isAway(statuses) && attempts.get(session.id) ||
        (who ? `${who.domain}\\${who.username} can be signed in.` :
        isAway(statuses) ? "Nobody can use the screen." :
        ["The stored user is signed in.", "The user was signed out again.", "The screen was locked again."][statuses.AutologonStatus?.value] ?? "");
}
watch(show);
keepApart(user, password, key);

// -- Wallpaper

// Showing the wallpaper again is always allowed.
const toggle = isShown => () => (isShown || mayChange()) && command("ToggleWallpaper", {show_wallpaper: isShown});
addRow("Wallpaper", make("button", {onclick: toggle(false)}, "Take it off"), make("button", {onclick: toggle(true)}, "Put it back"));
tell("WallpaperResult", "Wallpaper", ({succeeded}) => succeeded ? "Done." : "It did not work.");

watch(session => {
    const isHelped = session?.stage === "picked up";
    panel.show(isHelped);
    if (!isHelped) return;
    rows.get("Unattended access").parentElement.hidden = !!session.device;
    const {ConnectToSession, ServiceStatus} = session.statuses;
    elevate.hidden = ConnectToSession?.service_mode || ServiceStatus?.state_type === "AlreadyElevated";
    if (!ServiceStatus) rows.get(rights).textContent = elevate.hidden ? "They are there." : "";
});
