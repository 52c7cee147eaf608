// Facts about the customer's computer, and its load. The client reports only while this panel is visible.
import {addPanel, make} from "./panels.js";
import {current, onCustomer, watch} from "./sessions.js";
import {sizeOf} from "./sizes.js";

const panel = addPanel("side", "information", "Computer");
panel.body.classList.add("information");

const shownSeconds = 60;

// -- Graphs of the last minute

const namespace = "http://www.w3.org/2000/svg";

function addGraph(name, title, limit) {
    const line = document.createElementNS(namespace, "polyline");
    const graph = document.createElementNS(namespace, "svg");
    graph.setAttribute("viewBox", `0 0 ${shownSeconds - 1} 100`);
    graph.setAttribute("preserveAspectRatio", "none");
    graph.setAttribute("aria-hidden", "true");
    graph.append(line);
    const text = make("output", {id: `${name}-now`});
    panel.body.append(make("section", {class: "load", "aria-label": title}, make("h3", {}, title), text, graph));
    const values = [];
    return {
        // Without a limit, the highest value fills the graph.
        add(value, words) {
            values.push(value);
            if (values.length > shownSeconds) values.shift();
            const scale = limit ?? Math.max(...values, 1);
            const start = shownSeconds - values.length;
            line.setAttribute("points", values.map((each, i) => `${start + i},${100 - each / scale * 96 - 2}`).join(" "));
            text.textContent = words;
        },
        clear() {
            values.length = 0;
            line.removeAttribute("points");
            text.textContent = "";
        },
    };
}

const processor = addGraph("processor", "Processor", 100);
const memory = addGraph("memory", "Memory", 1);
const network = addGraph("network", "Network");

// -- Processes

const columns = [
    {title: "Process", value: process => process.name.toLowerCase(), text: process => process.name},
    {title: "ID", value: process => process.pid, text: process => process.pid},
    {title: "Load", value: process => process.processorUsage, text: process => `${process.processorUsage.toFixed(1)} %`, falls: true},
    {title: "Memory", value: process => process.physicalMemoryUsage, text: process => sizeOf(process.physicalMemoryUsage), falls: true},
];
let order = {column: columns[2], falls: true};

const rows = new Map();
const list = make("tbody");
const heads = columns.map(column => make("th", {scope: "col"}, make("button", {class: "quiet", onclick: () => {
    order = {column, falls: order.column === column ? !order.falls : Boolean(column.falls)};
    sort();
}}, column.title)));
const table = make("table", {class: "processes", "aria-label": "Processes"}, make("thead", {}, make("tr", {}, ...heads)), list);
// A frame with its own scroll bar, so that the panels below stay within reach.
panel.body.append(make("div", {class: "process-list", tabIndex: 0}, table));

function sort() {
    columns.forEach((column, i) => heads[i].ariaSort = column !== order.column ? "none" : order.falls ? "descending" : "ascending");
    const sign = order.falls ? -1 : 1;
    const {value} = order.column;
    const sorted = [...rows.values()].sort((a, b) => {
        const [one, other] = [value(a.process), value(b.process)];
        return one < other ? -sign : one > other ? sign : a.process.pid - b.process.pid;
    });
    // Only move rows that have changed their place.
    let next = list.firstChild;
    for (const {element} of sorted) {
        if (element === next) next = next.nextSibling;
        else list.insertBefore(element, next);
    }
}

function showProcesses(processes) {
    const gone = new Set(rows.keys());
    for (const process of processes) {
        const key = `${process.pid} ${process.name}`;
        gone.delete(key);
        let row = rows.get(key);
        if (!row) {
            const cells = columns.map(() => make("td"));
            row = {cells, element: make("tr", {}, ...cells), texts: []};
            row.element.dataset.pid = process.pid;
            row.element.title = process.name;
            rows.set(key, row);
            list.append(row.element);
        }
        row.process = process;
        columns.forEach((column, i) => {
            const text = String(column.text(process));
            if (row.texts[i] !== text) row.cells[i].textContent = row.texts[i] = text;
        });
    }
    // Don't move a row under the mouse.
    const isPointedAt = list.matches(":hover");
    for (const key of gone) {
        const {element} = rows.get(key);
        element.classList.add("gone");
        if (isPointedAt) continue;
        element.remove();
        rows.delete(key);
    }
    if (!isPointedAt) sort();
}

// -- The parts of the computer

const facts = make("dl", {class: "facts"});
panel.body.append(facts);

const clock = new Intl.DateTimeFormat("de", {dateStyle: "medium", timeStyle: "short"});
const joined = (...texts) => texts.filter(Boolean).join(" ");
const colons = address => address.replace(/..(?=.)/g, "$&:");

function showFacts({operatingEnvironment: system, user, memoryUsage, IPAddresses, macAddresses}) {
    const {processor} = system;
    const all = {
        "Name": system.computerName,
        "System": `${system.osName.trim()}, ${system.osVersion}`,
        "Last start": clock.format(new Date(`${system.lastBootTime}Z`)),
        "User": joined(user.userName, user.userGroups.length > 0 && `(${user.userGroups.join(", ")})`),
        "Place": [user.locale, user.timeZone].filter(Boolean).join(", "),
        "IP addresses": IPAddresses.join(", "),
        "Adapters": macAddresses.map(({description, address}) => joined(description, colons(address))).join(", "),
        "Processor": `${processor.name.trim()}, ${processor.clockFrequency / 1e9} GHz, ${processor.coreCount} cores, ` +
            `${processor.logicalProcessorCount} logical, ${processor.architecture}`,
        "It can": processor.features.join(", "),
        "Memory": sizeOf(memoryUsage.totalPhysicalMemory),
        "Model": joined(system.systemManufacturer, system.systemModel),
        "BIOS": joined(system.biosVersion, system.biosSerialNumber),
        "System folder": system.systemDirectory,
    };
    facts.replaceChildren(...Object.entries(all).filter(([, text]) => text)
        .flatMap(([name, text]) => [make("dt", {}, name), make("dd", {}, text)]));
}

// A list that may be long. It is only built when the technician opens it. `describe` returns the name and the
// details of an item.
function addList(title, key, describe) {
    const count = make("span", {class: "muted"});
    const content = make("dl");
    const list = make("details", {id: `list-${key}`}, make("summary", {}, `${title} `, count), content);
    panel.body.append(list);
    let items = [];
    const write = () => content.replaceChildren(...(list.open ? items : []).flatMap(item => {
        const [name, ...rest] = describe(item);
        return [make("dt", {}, name), make("dd", {}, rest.filter(Boolean).join(" · "))];
    }));
    list.ontoggle = write;
    return description => {
        items = description?.[key] ?? [];
        count.textContent = description ? items.length : "";
        write();
    };
}

const startKeys = {1: "at each start", 2: "at the next start", 3: "at the next start, in order"};
let defaultBrowser;
const lists = [
    addList("Windows", "runningApplications", ({windowTitle, className, pid, location}) => [windowTitle, className, pid, location]),
    addList("Drives", "logicalDrives", ({name, type, driveLetter, mountPoint, fileSystem, totalSpace, freeSpace}) =>
        [driveLetter, name, type, mountPoint, fileSystem, totalSpace ? `${sizeOf(freeSpace)} free of ${sizeOf(totalSpace)}` : "does not answer"]),
    addList("Services", "services", ({displayName, serviceName, serviceType, serviceLocation, currentState, startType}) =>
        [displayName || serviceName, serviceName, currentState, startType, serviceType, serviceLocation]),
    addList("Start-up programs", "startupApplications", ({name, description, location, type}) => [name, description, location, startKeys[type]]),
    addList("Browsers", "browsers", ({name, location, version}) => [name, version, location, name === defaultBrowser && "the default"]),
    addList("Installed programs", "installedApplications", ({name, publisher, version, location, estimatedSize}) =>
        [name, version, sizeOf(estimatedSize), publisher, location]),
    addList("Devices", "devices", ({name, type}) => [name, type]),
    addList("Program files at work", "processes", ({pid, fileName, location, physicalMemoryUsage, virtualMemoryUsage}) =>
        [fileName, pid, `${sizeOf(physicalMemoryUsage)} in memory`, `${sizeOf(virtualMemoryUsage)} of its own`, location]),
];

function showDescription(description) {
    defaultBrowser = description?.defaultBrowser.name;
    if (description) showFacts(description);
    else facts.replaceChildren();
    for (const show of lists) show(description);
}

// -- Reports of the client

function showMemory({totalPhysicalMemory: total, freePhysicalMemory: free}) {
    memory.add(total ? (total - free) / total : 0, `${sizeOf(total - free)} of ${sizeOf(total)}`);
    panel.body.dataset.memory = `${total} ${free}`;
}

const reports = {
    ProcessorUsage: ({usage}) => processor.add(usage, `${usage.toFixed(1)} %`),
    PerformanceInfos: ({performanceInfo}) => showProcesses(performanceInfo),
    TrafficInfo: ({bytesSentPerSecond: sent, bytesReceivedPerSecond: received}) => {
        network.add(sent + received, `${sizeOf(received)}/s in, ${sizeOf(sent)}/s out`);
        panel.body.dataset.traffic = `${received} ${sent}`;
    },
    SystemParameters: description => {
        if (description.operatingEnvironment) showDescription(description);
        else showMemory(description.memoryUsage);
    },
};
export function show(json) {
    const {data} = JSON.parse(json);
    reports[data.$]?.(data);
}
onCustomer("SystemInformation", (session, {json}) => {
    if (session === current()) show(json);
});

// -- Whether the panel is visible

// An open link tells that this panel is visible. It ends with the page in every case.
let link;
let looksAt;
let isInSight = false;

function look() {
    const number = isInSight ? current()?.number : undefined;
    if (number === looksAt) return;
    looksAt = number;
    link?.close();
    link = undefined;
    if (number === undefined) return;
    for (const graph of [processor, memory, network]) graph.clear();
    for (const {element} of rows.values()) element.remove();
    rows.clear();
    showDescription();
    link = new WebSocket(`ws://${location.host}/page/look?session=${number}`);
    link.onclose = ({target}) => {
        if (target !== link) return;
        looksAt = undefined;
        setTimeout(look, 1000);
    };
}

new IntersectionObserver(entries => {
    isInSight = entries.at(-1).isIntersecting;
    look();
}).observe(panel.body);

watch(session => {
    panel.show(session?.stage === "picked up" || session?.stage === "on hold");
    look();
});
