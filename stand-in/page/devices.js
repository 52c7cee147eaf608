// The computers that technicians can reach without their users.
import {on} from "./service.js";

// By number. `computer` has the agent's reports, under the names of its messages.
export const devices = new Map();

// Calls the listener after each change of a device.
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
