// Closes the places around the customer's screen, so that it gets their room. This helps on a laptop.
import {make} from "./panels.js";
import {watch} from "./sessions.js";

const buttons = [["customers", "Customers"], ["side", "Chat and more"], ["machine", "Machine"]].map(([id, title]) => {
    const place = document.getElementById(id);
    const note = make("span", {class: "note", hidden: true}, "•");
    const button = make("button", {class: "quiet", "aria-controls": id, title: `Show or hide: ${title}`}, title, note);
    const show = isOpen => {
        place.classList.toggle("closed", !isOpen);
        button.ariaPressed = isOpen;
        localStorage[`open-${id}`] = isOpen;
        // The opened place shows its news, so its dot is removed.
        if (isOpen) place.querySelector("[role=tab][aria-selected=true]")?.click();
        tellNews();
    };
    const tellNews = () => note.hidden = !place.matches(".closed") || !place.querySelector("[role=tab] .note:not([hidden])");
    button.onclick = () => show(place.matches(".closed"));
    show(localStorage[`open-${id}`] !== "false");
    return {button, tellNews};
});
document.querySelector("#bar .places").append(...buttons.map(({button}) => button));
// This runs after all panels, which the page loads before this module.
watch(() => buttons.forEach(({tellNews}) => tellNews()));
