// The technician's name in this window.
import {ask} from "./dialogs.js";
import {make} from "./panels.js";
import {me, watch} from "./sessions.js";

const button = make("button", {class: "quiet name", title: "Your name, as customers see it"});
button.onclick = async () => me.name = await ask("Your name, as customers see it", "Save", {value: me.name}) || me.name;
document.getElementById("open-commands").before(button);
watch(() => button.textContent = me.name);
