// Loads the panels of the page. A new panel is a module and a line here.
import "./customers.js";
import "./reach.js";
import "./session.js";
import "./screen.js";
import "./chat.js";
import "./clipboard.js";
import "./input.js";
import "./computer.js";
import "./information.js";
import "./files.js";
import "./machine.js";
import "./technician.js";

import "./places.js";
import "./commands.js";
import "./theme.js";
import {connect, on} from "./service.js";

const connection = document.getElementById("connection");
on("opened", () => connection.textContent = "");
on("lost", () => connection.textContent = "The service is away. This page comes back with it.");

connect();
