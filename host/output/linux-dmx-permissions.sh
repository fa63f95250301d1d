# Lets whoever sits at this computer use their USB DMX interfaces. Runs as administrator, with three values for each
# interface: vendor id, product id and serial number, which may be empty.
set -u
PATH=/usr/sbin:/usr/bin:/sbin:/bin
LC_ALL=C
export PATH LC_ALL
umask 022

# Rules from 73 on would come too late: there the system gives access to what is tagged.
rules=/etc/udev/rules.d/70-kestrane-dmx.rules

fail() {
  printf '%s\n' "$1" >&2
  exit 1 # 126 would mean that the operator cancelled
}

command -v udevadm >/dev/null || fail 'This system does not manage its devices with udev.'
[ $# -gt 0 ] && [ $(($# % 3)) -eq 0 ] || fail 'The USB DMX interfaces are not named in full.'

# The values come from the devices themselves, so all are checked before anything is written.
missing=''
while [ $# -gt 0 ]; do
  case "$1$2" in *[!0-9a-fA-F]*) fail 'A USB id is not valid.' ;; esac
  [ ${#1} -eq 4 ] && [ ${#2} -eq 4 ] || fail 'A USB id is not valid.'
  case "$3" in *[!0-9A-Za-z._:+-]*) fail 'A serial number is not valid.' ;; esac
  [ ${#3} -le 64 ] || fail 'A serial number is not valid.'

  ids=$(printf '%s:%s' "$1" "$2" | tr A-F a-f)
  rule="SUBSYSTEM==\"tty\", ATTRS{idVendor}==\"${ids%:*}\", ATTRS{idProduct}==\"${ids#*:}\""
  [ -z "$3" ] || rule="$rule, ENV{ID_SERIAL_SHORT}==\"$3\""
  rule="$rule, TAG+=\"uaccess\""
  grep -qxF -- "$rule" "$rules" 2>/dev/null || missing="$missing$rule
"
  shift 3
done

# Interfaces set up earlier keep their rules: only those that are out of reach now are named.
mkdir -p "${rules%/*}" && printf '%s' "$missing" >>"$rules" || fail "The rule could not be written to $rules."

# Where this does nothing, the rule counts from the next time that the interface is plugged in.
udevadm control --reload && udevadm trigger --action=change --subsystem-match=tty && udevadm settle --timeout=5
exit 0
