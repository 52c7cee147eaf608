// The messages on the data channel between this page and the customer's computer. Each is a FlatBuffers
// buffer as Base64. The tables below name the fields by their position. Fields with the value 0 are left out.

const Rect = {left: "int32", top: "int32", right: "int32", bottom: "int32"};
const Monitor = {id: "int32", name: "string", rect: Rect};
const Position = {x: "float32", y: "float32"};

const toCustomer = {
    MouseEvent: [3, {action: "int8", position: Position, wheelDelta: "int32"}],
    CharacterEvent: [4, {text: "string"}],
    TransportKeyEvent: [5, {released: "bool", keyCode: "int16"}],
    SelectMonitor: [6, {monitorId: "int32"}],
    TestPong: [7, {}],
    CtrlAltDel: [8, {ignored: "bool"}],
    KeyboardEvent: [10, {action: "int32", key: "int32", character: "int32", modifier: "int32"}],
    DrawRectangle: [11, {x: "int32", y: "int32", width: "int32", height: "int32",
                         red: "int32", green: "int32", blue: "int32"}],
};

const fromCustomer = {
    5: ["MonitorList", {monitors: [Monitor], allMonitors: {id: "int32", rect: Rect}, primaryMonitorId: "int32",
                        selectedMonitorId: "int32"}],
    6: ["TestPing", {}],
    7: ["CallQuality", {quality: "int32"}],
};

const scalars = {
    bool: ["getUint8", "setUint8", 1], int8: ["getInt8", "setInt8", 1], int16: ["getInt16", "setInt16", 2],
    int32: ["getInt32", "setInt32", 4], float32: ["getFloat32", "setFloat32", 4],
};

// Example: encode("SelectMonitor", {monitorId: 1})
export function encode(name, values = {}) {
    const [type, schema] = toCustomer[name];
    const bytes = [0, 0, 0, 0];
    const set = (position, method, value) => {
        const view = new DataView(new ArrayBuffer(4));
        view[method](0, value, true);
        for (let i = 0; i < (method.endsWith("16") ? 2 : method.endsWith("8") ? 1 : 4); ++i)
            bytes[position + i] = view.getUint8(i);
    };
    const align = () => { while (bytes.length % 4) bytes.push(0); };
    const reference = (from, to) => set(from, "setUint32", to - from);

    // Each field has four bytes. Referenced data comes after the table.
    function writeTable(schema, values) {
        const fields = Object.entries(schema);
        align();
        const layout = bytes.length;
        bytes.push(...new Array(4 + 2 * fields.length).fill(0));
        align();
        const table = bytes.length;
        const present = fields.map(([name, kind], index) => ({kind, index, value: values[name]}))
                              .filter(field => field.value !== undefined && field.value !== 0 && field.value !== false);
        bytes.push(...new Array(4 + 4 * present.length).fill(0));
        set(table, "setInt32", table - layout);
        set(layout, "setUint16", 4 + 2 * fields.length);
        set(layout + 2, "setUint16", 4 + 4 * present.length);
        present.forEach(({kind, index, value}, slot) => {
            const place = table + 4 + 4 * slot;
            set(layout + 4 + 2 * index, "setUint16", place - table);
            if (scalars[kind]) set(place, scalars[kind][1], value);
            else reference(place, kind === "string" ? writeText(value) : writeTable(kind, value));
        });
        return table;
    }
    function writeText(text) {
        align();
        const start = bytes.length, encoded = new TextEncoder().encode(text);
        bytes.push(0, 0, 0, 0, ...encoded, 0);
        set(start, "setUint32", encoded.length);
        return start;
    }

    reference(0, writeTable({type: "int8", payload: schema}, {type, payload: values}));
    return btoa(String.fromCharCode(...bytes));
}

// Returns {name: "MonitorList", monitors: [...], ...}, or undefined for an unknown message.
export function decode(text) {
    const bytes = Uint8Array.from(atob(text), character => character.charCodeAt(0));
    const view = new DataView(bytes.buffer);
    const follow = position => position + view.getUint32(position, true);

    // The position of a field, or 0 when it was left out.
    function find(table, index) {
        const layout = table - view.getInt32(table, true);
        const entry = 4 + 2 * index;
        const offset = entry < view.getUint16(layout, true) ? view.getUint16(layout + entry, true) : 0;
        return offset && table + offset;
    }
    function read(kind, place) {
        if (scalars[kind]) return place ? view[scalars[kind][0]](place, true) : 0;
        if (!place) return undefined;
        const target = follow(place);
        if (kind === "string") {
            return new TextDecoder().decode(bytes.subarray(target + 4, target + 4 + view.getUint32(target, true)));
        }
        if (!Array.isArray(kind)) return readTable(kind, target);
        return Array.from({length: view.getUint32(target, true)},
                          (_, i) => readTable(kind[0], follow(target + 4 + 4 * i)));
    }
    function readTable(schema, table) {
        return Object.fromEntries(Object.entries(schema).map(([name, kind], index) => [name, read(kind, find(table, index))]));
    }

    const root = follow(0);
    const [name, schema] = fromCustomer[read("int8", find(root, 0))] ?? [];
    return name && {name, ...read(schema, find(root, 1))};
}
