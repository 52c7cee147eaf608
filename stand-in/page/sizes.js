const units = ["B", "KB", "MB", "GB", "TB"];

export function sizeOf(bytes) {
    const step = bytes < 1 ? 0 : Math.min(Math.floor(Math.log2(bytes) / 10), units.length - 1);
    const value = bytes / 1024 ** step;
    return `${value.toFixed(step && value < 100 ? 1 : 0)} ${units[step]}`;
}
