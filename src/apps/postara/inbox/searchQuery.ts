/** The operators that the search field knows, such as "from:ann". */
const names = [
  'from',
  'to',
  'subject',
  'label',
  'category',
  'is',
  'has',
  'after',
  'before',
  'larger',
  'smaller',
  'size',
] as const

export interface MailSearch {
  words: string
  operators: Record<string, string>
}

/** Takes apart what somebody typed: operators, whose values may stand in quotation marks, and words. */
export function parseMailSearchQuery(text: string): MailSearch {
  const operators: Record<string, string> = {}
  const words = text.replace(
    /(^|\s)([a-z]+):(?:"([^"]*)"|(\S+))/gi,
    (whole, _, name: string, quoted?: string, plain?: string) => {
      const key = name.toLowerCase()
      if (!(names as readonly string[]).includes(key)) return whole
      operators[key] = quoted ?? plain ?? ''
      return ' '
    },
  )
  return { words: words.replace(/\s+/g, ' ').trim(), operators }
}

/** The same as the database takes it: days as the moments when they begin here, sizes in bytes. */
export function searchWish(text: string, now = new Date()): MailSearch {
  const { words, operators } = parseMailSearchQuery(text)
  const read = Object.entries(operators).map(([name, value]): [string, string] => {
    if (name === 'after' || name === 'before') {
      return [name, parseSearchDate(value, now)?.toISOString() ?? '']
    }
    return /^(larger|smaller|size)$/.test(name) ? [name, readSize(value)] : [name, value]
  })
  return { words, operators: Object.fromEntries(read) }
}

const units: Record<string, number> = {
  b: 1,
  k: 1024,
  kb: 1024,
  m: 1024 ** 2,
  mb: 1024 ** 2,
  g: 1024 ** 3,
  gb: 1024 ** 3,
}

/** "5mb" in bytes, with the sign that may stand before it; empty for what is no size. */
function readSize(text: string): string {
  const [, sign = '', amount, unit = 'b'] =
    /^\s*([<>=]?)\s*(\d+(?:\.\d+)?)\s*([a-z]*)\s*$/i.exec(text) ?? []
  const factor = units[unit.toLowerCase() || 'b']
  return amount && factor ? `${sign}${Math.round(Number(amount) * factor)}` : ''
}

const dayBefore = (now: Date, days: number) =>
  new Date(now.getFullYear(), now.getMonth(), now.getDate() - days)

/** The day that somebody means, from its first moment on. */
export function parseSearchDate(text: string, now = new Date()): Date | undefined {
  const word = text.trim().toLowerCase()
  if (!word) return undefined
  const sunday = now.getDay()
  const month = (back: number) => new Date(now.getFullYear(), now.getMonth() - back, 1)
  const days: Partial<Record<string, Date>> = {
    today: dayBefore(now, 0),
    yesterday: dayBefore(now, 1),
    thisweek: dayBefore(now, sunday),
    lastweek: dayBefore(now, sunday + 7),
    thismonth: month(0),
    lastmonth: month(1),
  }
  const named = /^(this|last)-?(week|month)$|^(today|yesterday)$/.test(word)
    ? days[word.replace('-', '')]
    : undefined
  if (named) return named
  const written = /^(\d{4})-(\d{2})-(\d{2})$/.exec(word.replaceAll('/', '-'))
  if (written) return new Date(Number(written[1]), Number(written[2]) - 1, Number(written[3]))
  const read = new Date(text)
  return Number.isNaN(read.getTime()) ? undefined : read
}
