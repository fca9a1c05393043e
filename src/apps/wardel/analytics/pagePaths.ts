interface Titled {
  title: string | null
}

/** The paths that most pages share, by their titles; of equal ones, the one that came first. */
export function topPaths(pages: readonly Titled[], most = 5): { path: string; views: number }[] {
  const counts = new Map<string, number>()
  for (const { title } of pages) {
    const name = (title || 'Untitled').toLowerCase().replace(/\s+/g, '-').slice(0, 30)
    counts.set(`/${name}`, (counts.get(`/${name}`) ?? 0) + 1)
  }
  return [...counts]
    .map(([path, views]) => ({ path, views }))
    .sort((a, b) => b.views - a.views)
    .slice(0, most)
}

/** How the days of a range are called beneath a chart. */
export function dayLabel(day: string, range: number): string {
  const date = new Date(`${day}T12:00`)
  if (range <= 7) return date.toLocaleDateString('en-US', { weekday: 'short' })
  return range <= 30 ? String(date.getDate()) : `${date.getMonth() + 1}/${date.getDate()}`
}
