#!/usr/bin/env bash
# Refuses an #include from a folder of src/ that does not stand below the including one, and inside
# the storage library one from a lower of its folders to a higher one.
# Usage: check_includes.sh ROOT
set -euo pipefail
# grep -P reads ASCII and UTF-8 only.
export LC_ALL=C
cd "$1/src"

declare -A below=(
  [platform]=""
  [values]="platform"
  [converter]="values platform"
  [geometry]="converter values platform"
  [record_engine]="platform"
  [storage_library]="record_engine geometry converter values platform"
  [object_layer]="geometry converter values platform"
  [storage_binding]="storage_library record_engine object_layer geometry converter values platform"
  [interface]="object_layer geometry converter values platform"
)
# The folders of the storage library, the lowest first. What lies beside them may include them all.
declare -A floor=([schema]=1 [jobs]=2 [records]=3 [points]=4 [features]=5)
# Public headers belong to the folder that defines what they declare; those not named here are the
# interface's.
declare -A owner=([values]=values [converter]=converter [geometry]=geometry
                  [storage]=storage_library [records]=storage_library
                  [errors]=object_layer [families]=object_layer [types]=object_layer)

bad=0
while IFS=: read -r file line target; do
  from=${file%%/*}
  [ "$from" = library ] && continue
  if [ -z "${below[$from]+known}" ]; then
    echo "src/$file: the folder $from is not known to this check"
    bad=1
    continue
  fi
  case "$target" in
    surveyjob/*)
      name=$(basename "$target" .h)
      to=${owner[$name]:-interface} ;;
    */*) to=${target%%/*} ;;
    *) continue ;;
  esac
  [ -n "${below[$to]+known}" ] || continue
  if [ "$to" != "$from" ] && [[ " ${below[$from]} " != *" $to "* ]]; then
    echo "src/$file:$line: $from must not include $target"
    bad=1
  fi
  if [ "$from" = storage_library ] && [[ "$file" == */*/* && "$target" == storage_library/*/* ]]; then
    room=${file#*/} room=${room%%/*}
    other=${target#*/} other=${other%%/*}
    if [ -z "${floor[$room]+known}" ] || [ -z "${floor[$other]+known}" ]; then
      echo "src/$file: this check does not know the folders $room and $other both"
      bad=1
    elif [ "${floor[$other]}" -gt "${floor[$room]}" ]; then
      echo "src/$file:$line: $room must not include $target"
      bad=1
    fi
  fi
done < <(grep -rnoP --include='*.h' --include='*.cpp' '^\s*#\s*include\s*[<"]\K[^>"]+' . |
         sed 's|^\./||')
exit $bad
