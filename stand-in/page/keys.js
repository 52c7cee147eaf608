// The numbers of keys for the customer's computer. A key's number is its place in this list. The names are
// those of browsers for places on the keyboard.
const names = `
 - Escape F1 F2 F3 F4 F5 F6 F7 F8 F9
 F10 F11 F12 ScrollLock F13 F14 F15 F16 F17 F18
 F19 Backquote Digit1 Digit2 Digit3 Digit4 Digit5 Digit6 Digit7 Digit8
 Digit9 Digit0 Minus Equal Backspace Insert Home PageUp NumpadDivide NumpadMultiply
 NumpadSubtract NumpadEqual Tab KeyQ KeyW KeyE KeyR KeyT KeyY KeyU
 KeyI KeyO KeyP BracketLeft BracketRight Enter Delete End PageDown Numpad7
 Numpad8 Numpad9 NumpadAdd CapsLock KeyA KeyS KeyD KeyF KeyG KeyH
 KeyJ KeyK KeyL Semicolon Quote Backslash Numpad4 Numpad5 Numpad6 ShiftLeft
 IntlBackslash KeyZ KeyX KeyC KeyV KeyB KeyN KeyM Comma Period
 Slash ShiftRight ArrowUp Numpad1 Numpad2 Numpad3 NumpadEnter ControlLeft MetaLeft AltLeft
 Space AltRight MetaRight ContextMenu ControlRight ArrowLeft ArrowDown ArrowRight Numpad0 NumpadDecimal
 - NumLock Pause PrintScreen - KanaMode IntlRo Convert NonConvert IntlYen
 - - - - - - - - - -
 MediaTrackPrevious MediaStop MediaPlayPause MediaTrackNext AudioVolumeMute AudioVolumeDown AudioVolumeUp BrowserSearch LaunchApp2 LaunchMail
 - - - - - - - - - BrowserHome
 BrowserFavorites`.trim().split(/\s+/);

export const transportKeys = new Map(names.map((name, number) => [name, number]).filter(([name]) => name !== "-"));

// The modifier keys, with their bits and their properties in a KeyboardEvent.
export const modifiers = new Map([
    ["AltLeft", [1, "altKey"]], ["ShiftLeft", [2, "shiftKey"]], ["ControlLeft", [4, "ctrlKey"]],
    ["AltRight", [8, "altKey"]], ["ShiftRight", [16, "shiftKey"]], ["ControlRight", [32, "ctrlKey"]],
    ["MetaLeft", [64, "metaKey"]], ["MetaRight", [128, "metaKey"]],
]);
