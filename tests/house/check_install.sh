#!/usr/bin/env bash
# Installs the library, builds programs that find it as a package, and runs them: one that uses
# every public header, one that is killed while it changes objects, those of the README, and the
# guide's pieces of code as one program.
# Usage: check_install.sh BUILD PROGRAM
set -euo pipefail
# Languages differ in what sort does and which letters [A-Z] has.
export LC_ALL=C
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
root=$2/../..
cmake --install "$1" --prefix "$work/prefix" >/dev/null
library=$(find "$work/prefix" -name libsurveyjob.so)
exported=$(nm -DC --defined-only "$library" | cut -d ' ' -f 3- |
  sed -E 's/^(vtable|typeinfo|typeinfo name|VTT) for //; s/[<(].*//' | sort -u)
# Classes that the headers only declare, and everything that they don't even name.
hidden=$(comm -23 \
  <(grep -oE '^(API|CVT|GMP|ODM|SDI)::\w+' <<<"$exported" | sed 's/.*:://' | sort -u) \
  <(grep -rhoE '(class|struct) \w+( final)?( :|$| \{)|\w+\(' "$work/prefix/include" |
    sed -E 's/^(class|struct) //; s/[^A-Za-z0-9_].*//' | sort -u)
  grep -E '^(surveyjob|std|__gnu_cxx)::' <<<"$exported" || true)
if [ -n "$hidden" ]; then
  echo "The library exports what no public header declares:"
  head -20 <<<"$hidden"
  exit 1
fi

mkdir "$work/pages"
awk -v pages="$work/pages" '
  /^```cpp$/ { page = pages "/readme_" ++count ".cpp"; next }
  /^```$/ { page = "" }
  page { print > page }' "$root/README.md"
{
  echo '#include <surveyjob/surveyjob.h>'
  echo '#include <cstdio>'
  echo '#include <filesystem>'
  echo '#include <thread>'
  echo 'using namespace ODM;'
  echo 'int main() {'
  sed -n '/^```cpp$/,/^```$/{/^```/!p}' "$root/docs/guide.md"
  echo '}'
} >"$work/pages/guide.cpp"
cmake -S "$2" -B "$work/build" -G Ninja -DCMAKE_PREFIX_PATH="$work/prefix" \
  -DPAGES="$work/pages" >/dev/null
cmake --build "$work/build"
"$work/build/objects" write "$work/jobs/"
if ("$work/build/objects" change "$work/jobs/") 2>"$work/killed" || [ $? != 137 ]; then
  echo "The program that changes objects has not been killed: $(cat "$work/killed")"
  exit 1
fi
"$work/build/objects" read "$work/jobs/"
# Freed memory is overwritten: its tasks must still have all that they use.
MALLOC_PERTURB_=165 "$work/build/objects" leave "$work/jobs/"
if command -v clang++ >/dev/null; then  # which reads templates in its own way
  clang++ -std=c++20 -isystem "$work/prefix/include" -fsyntax-only "$2/program.cpp"
fi
for program in "$work"/build/programs/*; do
  mkdir "$work/here"
  (cd "$work/here" && "$program")
  rm -r "$work/here"
done
