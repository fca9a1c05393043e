/** Where an email is looked at, with the width of its content in pixels. */
export const previewDevices: Record<string, { label: string; width: number }> = {
  desktop: { label: 'Desktop', width: 600 },
  tablet: { label: 'Tablet', width: 560 },
  mobile: { label: 'Mobile', width: 375 },
}

/**
 * The keys are what applyEmailClientQuirks compares with. Only gmail and outlook change the HTML
 * there; the other two show it as it is.
 */
export const previewClients: Record<string, { label: string; color: string }> = {
  gmail: { label: 'Gmail', color: '#ea4335' },
  outlook: { label: 'Outlook', color: '#0078d4' },
  apple: { label: 'Apple Mail', color: '#6b7280' },
  yahoo: { label: 'Yahoo Mail', color: '#6001d2' },
}

/**
 * The blocks carry their colours inline, and only !important lets a style element win over those.
 */
const darkStyle = `<style>
body, table, td, div { background-color: #1a1a2e !important; color: #e0e0e0 !important; }
a { color: #64b5f6 !important; }
img { opacity: 0.9; }
</style>`

/** What a mail program makes of the HTML, and what dark mode does to it. */
export function applyEmailClientQuirks(html: string, client: string, isDark: boolean): string {
  let shown = html
  if (client === 'gmail') {
    // Only style elements are searched, so inline styles keep their values. Case and spaces do not
    // matter: "display : FLEX" becomes "display: block".
    shown = shown.replace(/<style\b[^>]*>[\s\S]*?<\/style>/gi, (style) =>
      style
        .replace(/position\s*:\s*fixed/gi, 'position: relative')
        .replace(/display\s*:\s*flex/gi, 'display: block'),
    )
  }
  if (client === 'outlook') {
    // Each declaration is matched up to its semicolon, so one that ends its style attribute
    // without a semicolon would run on into the markup behind it.
    shown = shown
      .replace(/border-radius\s*:[^;]*;/gi, '')
      .replace(/background\s*:\s*linear-gradient[^;]*;/gi, 'background: #f5f5f5;')
  }
  if (!isDark) return shown
  const withHead = shown.replace(/<head>/i, (head) => head + darkStyle)
  // A fragment without a head gets the style in front of it.
  return withHead.includes('<head>') ? withHead : darkStyle + withHead
}

export interface AccessibilityIssue {
  type: 'error' | 'warning' | 'info'
  rule: string
  message: string
  element?: string
}

/**
 * Taken once for each issue, however many elements it counts: three pictures without alt text cost
 * 15, not 45. The seven checks together cost 60 at most, so the score does not fall below 40 at
 * present.
 */
const costs = { error: 15, warning: 8, info: 3 }

/** What would keep people from reading an email, with a score from 0 to 100. */
export function checkEmailAccessibility(html: string) {
  // The patterns need the g flag, as matchAll throws without it.
  const count = (pattern: RegExp, isWrong: (found: RegExpMatchArray) => boolean = () => true) =>
    [...html.matchAll(pattern)].filter(isWrong).length
  const issues: AccessibilityIssue[] = []
  // Takes a count or a yes or no; 0 and false add nothing.
  const find = (found: number | boolean, issue: AccessibilityIssue) => {
    if (found) issues.push(issue)
  }

  const images = count(/<img\b[^>]*>/gi, ([tag]) => {
    // The value may stand in double quotes, single quotes or none, each with its own group. A
    // missing, empty or blank alt all count.
    const alt = /\balt=(?:"([^"]*)"|'([^']*)'|([^\s>]+))/i.exec(tag)
    return !(alt?.[1] ?? alt?.[2] ?? alt?.[3] ?? '').trim()
  })
  find(images, {
    type: 'error',
    rule: 'img-alt',
    message: `${images} image(s) missing alt text`,
    element: 'img',
  })
  find(/color: #ccc|color: #ddd|color:#ccc/.test(html), {
    type: 'warning',
    rule: 'color-contrast',
    message: 'Potential low contrast text detected',
  })
  // Only links with nothing but white space inside; one around a picture is not counted.
  const links = count(/<a\b[^>]*>\s*<\/a>/gi)
  find(links, {
    type: 'error',
    rule: 'link-text',
    message: `${links} link(s) have no text content`,
    element: 'a',
  })
  find(count(/<h1/gi) > 1, {
    type: 'warning',
    rule: 'heading-order',
    message: 'Multiple H1 headings found — use a single H1',
  })
  // A single such role anywhere in the email satisfies this for all its tables.
  find(/<table/i.test(html) && !/role=["']presentation["']/i.test(html), {
    type: 'info',
    rule: 'table-role',
    message: "Layout tables should have role='presentation'",
  })
  // Sizes in whole pixels only: 11 counts, 12 does not.
  const small = count(/font-size:\s*(\d+)px/gi, ([, size]) => Number(size) < 12)
  find(small, {
    type: 'warning',
    rule: 'font-size',
    message: `${small} element(s) with font-size below 12px`,
  })
  find(!/\blang=["']/i.test(html), {
    type: 'info',
    rule: 'html-lang',
    message: 'Missing lang attribute on html element',
  })
  const lost = issues.reduce((sum, { type }) => sum + costs[type], 0)
  return { score: Math.max(0, 100 - lost), issues }
}
