/**
 * Lists the icons that are offered first and sorts them into categories. One string of names
 * becomes ids with a collection prefix, and most categories are picked from those ids by parts of
 * their names.
 */
const names =
  'star heart check x plus arrow-right arrow-left arrow-up arrow-down home settings user users mail phone map-pin calendar clock search globe lock unlock shield zap trending-up trending-down bar-chart-3 pie-chart target flag award trophy gift rocket lightbulb sun moon cloud database server code-2 terminal cpu smartphone monitor wifi bluetooth camera image video music mic book-open file-text folder clipboard shopping-cart credit-card dollar-sign wallet truck package box layers palette pen-tool scissors wand-2 thumbs-up thumbs-down smile frown'

/** What is offered first. An icon's id names its collection, too. */
export const popularIconIds: readonly string[] = names.split(' ').map((name) => `lucide:${name}`)

/**
 * Keeps the order of the popular list, whatever the order of the parts, and names an icon once
 * even if several parts match, as 'chart' and 'pie' do for pie-chart.
 */
const having = (...parts: string[]) =>
  popularIconIds.filter((id) => parts.some((part) => id.includes(part)))

/**
 * Business spells out its names because the popular list has none of them.
 */
export const iconCategories: Readonly<Record<string, readonly string[]>> = {
  Popular: popularIconIds.slice(0, 20),
  Arrows: having('arrow'),
  Business: [
    'briefcase',
    'building-2',
    'landmark',
    'calculator',
    'receipt',
    'badge-check',
    'handshake',
    'presentation',
  ].map((name) => `lucide:${name}`),
  Tech: having('code', 'terminal', 'cpu', 'database', 'server', 'monitor', 'smartphone', 'wifi'),
  Media: having('camera', 'image', 'video', 'music', 'mic'),
  Charts: having('chart', 'trending', 'pie', 'target'),
}
