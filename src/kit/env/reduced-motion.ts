/** The system's wish for less movement: `matches` says whether it holds, and `change` tells when that changes. */
export function reducedMotion(): MediaQueryList {
  return matchMedia('(prefers-reduced-motion: reduce)')
}

export function mayMove(): boolean {
  return !reducedMotion().matches
}
