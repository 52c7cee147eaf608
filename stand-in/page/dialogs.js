// Small dialogs for the technician.
import {make} from "./panels.js";

// Returns the entered text, or nothing: await ask("Hand over to", "Hand over", {list: ["Sam", "Robin"]}).
export function ask(title, verb, {value = "", type = "text", placeholder = "", list = []} = {}) {
    const names = make("datalist", {id: "answers"}, ...list.map(each => make("option", {value: each})));
    const input = make("input", {type, placeholder, required: true, list: "answers", autocomplete: "off", "aria-label": title});
    input.value = value;
    return open(title, verb, "primary", input, names).then(isMeant => isMeant ? input.value.trim() : "");
}

export const confirm = (title, text, verb) => open(title, verb, "danger", make("p", {}, text));

function open(title, verb, kind, ...content) {
    const cancel = make("button", {type: "button", onclick: () => dialog.close()}, "Cancel");
    const form = make("form", {method: "dialog"}, make("h2", {}, title), ...content,
                      make("div", {class: "actions"}, cancel, make("button", {class: kind, value: "yes"}, verb)));
    const dialog = make("dialog", {class: "question"}, form);
    document.body.append(dialog);
    dialog.showModal();
    // The default button cancels, so that a key pressed by chance does no harm.
    const first = form.querySelector("input") ?? cancel;
    first.focus();
    first.select?.();
    return new Promise(resolve => dialog.onclose = () => {
        dialog.remove();
        resolve(dialog.returnValue === "yes");
    });
}
