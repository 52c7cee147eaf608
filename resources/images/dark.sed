# Turns a drawing for light windows into one for dark windows: dark and white change places, and the other colours
# become lighter.
s/#22313a/#ink/g
s/#ffffff/#22313a/g
s/#ink/#ffffff/g
s/#3d6f8e/#8ecbee/g
s/#2e8b57/#7ddba3/g
s/#c8402f/#ff9d8c/g
s/#8a6a00/#ffd75e/g
