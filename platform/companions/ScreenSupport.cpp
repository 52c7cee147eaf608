// Stands in for modules that use a screen magnifier or hooks into other programs' windows. This machine has
// neither, so the modules offer nothing.
