// Light or dark colours: those of the system, until the technician chooses.
const button = document.getElementById("theme");
const dark = matchMedia("(prefers-color-scheme: dark)");

const current = () => localStorage.theme ?? (dark.matches ? "dark" : "light");

function show() {
    document.documentElement.dataset.theme = current();
    button.textContent = current() === "dark" ? "☀" : "☾";
}

button.onclick = () => {
    localStorage.theme = current() === "dark" ? "light" : "dark";
    show();
};
dark.onchange = show;
show();
