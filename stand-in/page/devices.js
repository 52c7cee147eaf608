// The computers within reach while nobody sits at them, as the service tells them.
import {on} from "./service.js";

// By number. `computer` has what the agent there says, under the names of its own messages.
export const devices = new Map();

// Calls the listener whenever one of them has changed.
const watchers = [];
export const watchDevices = watcher => watchers.push(watcher);
const announce = () => watchers.forEach(watcher => watcher());

on("devices", ({all}) => {
    devices.clear();
    for (const device of all) devices.set(device.number, device);
    announce();
});
on("device", device => {
    devices.set(device.number, device);
    announce();
});
