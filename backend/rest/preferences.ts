/** The wishes that a client sends in the Prefer header. */
export interface Preferences {
  return: 'minimal' | 'headers-only' | 'representation'
  count?: 'exact' | 'planned' | 'estimated'
  resolution?: 'merge-duplicates' | 'ignore-duplicates'
  missing?: 'default' | 'null'
  tx?: 'commit' | 'rollback'
  maxAffected?: number
}

export function readPreferences(header: string | null): Preferences {
  const wishes = new Map(
    (header ?? '').split(',').map((wish) => {
      const [name = '', value = ''] = wish.trim().split('=')
      return [name, value]
    }),
  )
  const one = <const T extends string>(name: string, ...known: T[]): T | undefined =>
    known.find((value) => value === wishes.get(name))
  const most = wishes.get('max-affected')
  return {
    return: one('return', 'headers-only', 'representation') ?? 'minimal',
    count: one('count', 'exact', 'planned', 'estimated'),
    resolution: one('resolution', 'merge-duplicates', 'ignore-duplicates'),
    missing: one('missing', 'default', 'null'),
    tx: one('tx', 'commit', 'rollback'),
    ...(one('handling', 'strict') && most && { maxAffected: Number(most) }),
  }
}
