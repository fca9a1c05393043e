interface SplitVersion {
  core: number[]
  prerelease: string[]
}

export function splitVersion(version: string): SplitVersion {
  const text = version.trim().replace(/^v/i, '')
  const hyphen = text.indexOf('-')
  const core = hyphen < 0 ? text : text.slice(0, hyphen)
  return {
    core: core.split('.').map((part) => Number.parseInt(part, 10) || 0),
    prerelease: hyphen < 0 ? [] : text.slice(hyphen + 1).split('.'),
  }
}

/** 1 when `a` is newer than `b`, -1 when it is older, 0 when they are equal. */
export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const left = splitVersion(a)
  const right = splitVersion(b)
  for (let i = 0; i < Math.max(left.core.length, right.core.length); i += 1) {
    const order = compare(left.core[i] ?? 0, right.core[i] ?? 0)
    if (order !== 0) return order
  }
  // A finished version is newer than its own pre-releases.
  const finished = compare(
    Number(left.prerelease.length === 0),
    Number(right.prerelease.length === 0),
  )
  if (finished !== 0) return finished
  for (let i = 0; i < Math.max(left.prerelease.length, right.prerelease.length); i += 1) {
    const order = compareIdentifiers(left.prerelease[i], right.prerelease[i])
    if (order !== 0) return order
  }
  return 0
}

export const isNewerVersion = (candidate?: string | null, current?: string | null): boolean =>
  Boolean(candidate && current) && compareVersions(candidate ?? '', current ?? '') === 1

function compareIdentifiers(a: string | undefined, b: string | undefined): -1 | 0 | 1 {
  if (a === undefined || b === undefined) return a === b ? 0 : a === undefined ? -1 : 1
  const areNumbers = /^\d+$/.test(a) && /^\d+$/.test(b)
  return areNumbers ? compare(Number(a), Number(b)) : compare(a, b)
}

function compare<T extends number | string>(a: T, b: T): -1 | 0 | 1 {
  if (a === b) return 0
  return a > b ? 1 : -1
}
