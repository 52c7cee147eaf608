#!/bin/bash
# Installs Debian packages, as root. Some of them are servers, which only tests start: they start neither now nor with the
# computer.
set -eu
export DEBIAN_FRONTEND=noninteractive

policy=/usr/sbin/policy-rc.d
ours="# Left by an interrupted installation, and in nobody's way to be deleted."
if [ ! -e $policy ] || grep -qxF "$ours" $policy; then
    trap 'rm -f $policy' EXIT
    printf '#!/bin/sh\n%s\nexit 101\n' "$ours" >$policy
    chmod +x $policy
fi

# Finishes what an interrupted installation has left half done.
dpkg --configure -a
# Without a new list of packages, the old one may do.
apt-get update || true
apt-get install -y --no-install-recommends -o DPkg::Lock::Timeout=600 "$@"

for server in nginx squid; do
    [[ " $* " != *" $server "* ]] || update-rc.d $server disable
done
