// The command line. It accepts all commands of the program's standard input.
import {make} from "./panels.js";
import {tell} from "./service.js";

const input = make("input", {placeholder: "answer 503", spellcheck: "false", autocomplete: "off", "aria-label": "Command"});
const answer = make("pre", {"aria-live": "polite"});
const form = make("form", {}, input);
const dialog = make("dialog", {id: "commands", "aria-label": "Commands"}, form, answer);
document.body.append(dialog);

let help = "";

async function open() {
    if (dialog.open) return;
    dialog.showModal();
    input.select();
    answer.classList.remove("refusal");
    answer.textContent = help ||= await tell("help").catch(error => error.message);
}

// While a command is typed, show only the matching lines of the help.
input.oninput = () => {
    const word = input.value.trimStart().split(" ")[0];
    const lines = help.split("\n").filter(line => line.trimStart().startsWith(word));
    answer.classList.remove("refusal");
    answer.textContent = (lines.length ? lines : help.split("\n")).join("\n");
};

form.onsubmit = async event => {
    event.preventDefault();
    const command = input.value.trim();
    if (!command) return;
    input.select();
    try {
        answer.textContent = await tell(command);
        answer.classList.remove("refusal");
    } catch (error) {
        answer.textContent = error.message;
        answer.classList.add("refusal");
    }
};

dialog.onclick = event => {
    if (event.target === dialog) dialog.close();
};
document.getElementById("open-commands").onclick = open;
document.addEventListener("keydown", event => {
    const isTyping = event.target.matches("input, textarea, select, [contenteditable], video");
    if (event.key !== "/" || isTyping || event.ctrlKey || event.altKey || event.metaKey) return;
    event.preventDefault();
    open();
});
