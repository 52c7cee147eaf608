// What the technician can have done with the customer's computer, and what becomes of it.
import {addPanel, make} from "./panels.js";
import {act, onCustomer, watch} from "./sessions.js";

const panel = addPanel("side", "computer", "Machine");
const command = (name, values = {}) => act("command", name, JSON.stringify(values));

// A row for each thing that can be done: its buttons, and the latest word of the computer on it.
const rows = new Map();

function addRow(title, ...buttons) {
    const status = make("p", {class: "muted", role: "status"});
    panel.body.append(make("section", {"aria-label": title}, make("h3", {}, title), make("div", {class: "buttons"}, ...buttons), status));
    rows.set(title, status);
}

// Each kind of status belongs to a row, which says it in its own words.
function tell(kind, title, textOf) {
    onCustomer(kind, () => panel.mark("•"));
    watch(session => {
        const status = session?.statuses[kind];
        if (status) rows.get(title).textContent = textOf(status, session);
    });
}

// -- Administrator rights

const rights = "Administrator rights";
const user = make("input", {placeholder: "User, if the customer has no such rights", "aria-label": "Administrator's name", autocomplete: "off"});
const password = make("input", {type: "password", placeholder: "Password", "aria-label": "Administrator's password", autocomplete: "off"});
const elevate = make("form", {onsubmit: event => {
    event.preventDefault();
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

panel.body.onpointerenter = panel.body.onfocusin = () => panel.mark();

watch(session => {
    const isHelped = session?.stage === "picked up";
    panel.show(isHelped);
    if (!isHelped) return;
    const {service_mode} = session.statuses.ConnectToSession ?? {};
    if (!session.statuses.ServiceStatus) rows.get(rights).textContent = service_mode ? "They are there." : "";
});
