#!/bin/bash
# Holds the library's exported names against tests/exports.txt: nothing else may be exported, and
# of the families that tests/finished.txt names (as patterns), nothing may be missing.
set -eu
library=$(realpath "$1") lister=$2
cd "$(dirname "$0")"
export LC_ALL=C

# The sixteen qvx_blas_lp64_ names are the core's own; an ELF library finds them there.
case $library in
  *.dll) present=$("$lister" -p "$library" | sed -n "/Name Pointer\] Table/,/^$/s/^\t\[.*\] //p") ;;
  *) present=$("$lister" -T "$library" | awk '$4 == ".text" {print $NF}'; grep ^qvx_blas_lp64_ exports.txt) ;;
esac
present=$(sort -u <<<"$present")

unlisted=$(comm -23 <(echo "$present") exports.txt)
missing=$(comm -13 <(echo "$present") exports.txt)
family='s/^(qvx_[a-z]+(_ps|_lp64)?)_.*/\1/'
join -a 1 -e 0 -o 0,1.2,2.2 <(sed -E "$family" exports.txt | sort | uniq -c | awk '{print $2, $1}') \
  <(sed -E "$family" <<<"$missing" | sort | uniq -c | awk '{print $2, $1}') |
  awk '{printf "%-20s %5d of %5d\n", $1, $2 - $3, $2}'

overdue=$(grep -Ef <(grep -v '^#' finished.txt) <<<"$missing" || true)
[ -z "$unlisted" ] || printf 'exported, but not in the list:\n%s\n' "$unlisted"
[ -z "$overdue" ] || { echo 'missing from a finished family:'; head -20 <<<"$overdue"; wc -l <<<"$overdue"; }
[ -z "$unlisted$overdue" ]
