// The customer's computer and the service's servers: what happens, and buttons that make something happen.
import {addPanel, complain, make} from "./panels.js";
import {on, tell} from "./service.js";

const {body, actions} = addPanel("machine", "machine-panel", "The service's servers");
const state = make("p", {class: "state"});
const log = make("ol", {class: "log", "aria-label": "What has happened"});
body.append(state, log);

for (const [title, ...command] of [["Cut the links", "cut"], ["Fall silent", "silent"], ["Be back", "back"]]) {
    actions.append(make("button", {onclick: () => tell(...command).catch(complain)}, title));
}

on("opened", () => log.replaceChildren());

on("servers", servers => {
    const count = servers.links.length;
    const manners = [
        servers.silent && "silent",
        servers.refuses && "refusing connections",
        servers.status && `answering ${servers.status}`,
        servers.delay && `${servers.delay} ms late`,
    ].filter(Boolean);
    state.textContent = `${count === 1 ? "1 client is" : `${count} clients are`} linked. The servers are ` +
        `${manners.join(", ") || "well"}.`;
});

const timeOfDay = new Intl.DateTimeFormat("de", {timeStyle: "medium"});

on("arrival", arrival => {
    log.prepend(make("li", {}, make("time", {}, timeOfDay.format(arrival.time)), make("b", {}, arrival.what), " ",
                     arrival.name, " ", make("span", {class: "muted"}, arrival.note)));
    while (log.children.length > 200) log.lastChild.remove();
});
