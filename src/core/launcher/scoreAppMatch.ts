import type { LauncherApp } from './launcherApps.ts'

/** How well an app answers a search; 0 when it doesn't. */
export function scoreAppMatch(query: string, app: LauncherApp): number {
  const text = query.toLowerCase().trim()
  if (!text) return 0
  const name = app.name.toLowerCase()
  const id = app.id.toLowerCase()
  if (name === text || id === text) return 100

  const fields: [text: string, points: number][] = [
    [name, 15],
    [id, 12],
    [(app.description ?? '').toLowerCase(), 8],
    [(app.keywords ?? []).join(' ').toLowerCase(), 5],
  ]
  let score = 0
  if (name.startsWith(text) || id.startsWith(text)) score += 80
  else if (name.includes(text) || id.includes(text)) score += 60
  for (const token of text.split(/\s+/)) {
    for (const [field, points] of fields) if (field.includes(token)) score += points
  }
  return score
}
