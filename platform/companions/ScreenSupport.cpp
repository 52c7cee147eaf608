// Helps the screen server on computers with a screen magnifier, or with hooks into the windows of other
// programs. This one has neither, so these modules have nothing to offer.
