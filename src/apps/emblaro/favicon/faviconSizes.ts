export type FaviconCategory = 'favicon' | 'apple' | 'pwa' | 'android' | 'og'

export interface FaviconSize {
  /** Begins its file's name, and tells it from the others. */
  name: string
  size: number
  category: FaviconCategory
  description: string
}

const entry = (
  category: FaviconCategory,
  name: string,
  size: number,
  description: string,
): FaviconSize => ({ category, name, size, description })

export const faviconSizes: readonly FaviconSize[] = [
  entry('favicon', 'favicon', 16, 'Browser tabs'),
  entry('favicon', 'favicon-medium', 32, 'Tabs on fine screens'),
  entry('favicon', 'favicon-large', 48, 'Desktop shortcuts'),
  entry('favicon', 'favicon-shortcut', 96, 'Search results'),
  entry('apple', 'apple-touch-icon', 180, 'iPhone home screen'),
  entry('apple', 'apple-touch-icon-ipad', 167, 'iPad home screen'),
  entry('pwa', 'maskable', 192, 'Cut to any shape by the system'),
  entry('pwa', 'maskable-large', 512, 'For the start of the app'),
  entry('android', 'android-chrome', 192, 'Android home screen'),
  entry('android', 'android-chrome-large', 512, 'Install prompt'),
  entry('og', 'og-image', 1200, 'Links in chats and social networks'),
]

export const categoryHeading = (category: FaviconCategory): string =>
  (({ og: 'Social / OG', pwa: 'PWA Maskable' }) as Partial<Record<FaviconCategory, string>>)[
    category
  ] ?? category.charAt(0).toUpperCase() + category.slice(1)

export interface FaviconDesign {
  letters: string
  textColor: string
  hasBackground: boolean
  backgroundColor: string
  /** "circle", "squircle", "rounded-square", or any other for a plain square. */
  shape: string
  /** A drawing in place of the letters. */
  mark?: string
}

export const cornerOf = (shape: string): number =>
  ({ circle: 50, squircle: 25, 'rounded-square': 15 })[shape] ?? 0

/** How large letters are beside what holds two of them: a third one must not be cut off. */
export function letterScale(letters: string): number {
  const count = [...letters].length
  return count > 2 ? 1.7 / count : 1
}

/** Links in chats show a wide picture. */
export const ogRatio = 0.525

export const fileNameOf = ({ name, size, category }: FaviconSize): string =>
  category === 'og' ? 'og-image-1200x630.png' : `${name}-${size}x${size}.png`

/** What the website's manifest says of its icons. */
export function manifestOf(entries: readonly FaviconSize[]): string {
  const icons = entries
    .filter(({ category }) => category === 'pwa' || category === 'android')
    .map((entry) => ({
      src: `/${fileNameOf(entry)}`,
      sizes: `${entry.size}x${entry.size}`,
      type: 'image/png',
      ...(entry.category === 'pwa' && { purpose: 'maskable' }),
    }))
  return JSON.stringify({ icons }, null, 2)
}

/** The lines for the head of the website's pages. */
export const headTagsOf = (entries: readonly FaviconSize[]): string =>
  entries
    .filter(({ category }) => category === 'apple' || category === 'favicon')
    .map((entry) => {
      const kind =
        entry.category === 'apple' ? 'rel="apple-touch-icon"' : 'rel="icon" type="image/png"'
      return `<link ${kind} sizes="${entry.size}x${entry.size}" href="/${fileNameOf(entry)}">`
    })
    .join('\n')
