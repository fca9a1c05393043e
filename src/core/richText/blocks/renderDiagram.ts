import type { InitializeConfig, RenderResult } from 'mermaid'

type Theme = 'light' | 'dark'

interface DiagramOptions {
  theme?: Theme
  elementId?: string
}

const wide = { useMaxWidth: true }

/** How diagrams are drawn. Nothing in their source can run or lead anywhere. */
export const diagramRendererConfig = (theme: Theme): InitializeConfig => ({
  startOnLoad: false,
  securityLevel: 'strict',
  theme: theme === 'dark' ? 'dark' : 'default',
  fontFamily: 'system-ui, -apple-system, "Segoe UI", Roboto, sans-serif',
  flowchart: { ...wide, curve: 'basis' },
  sequence: { ...wide, wrap: true },
  gantt: wide,
  journey: wide,
  er: wide,
  class: wide,
  state: wide,
  mindmap: wide,
  timeline: wide,
  gitGraph: wide,
})

/** What a failure says, or this where it says nothing. */
const fault = (error: unknown, otherwise: string) => {
  const message = typeof error === 'string' ? error : error instanceof Error && error.message
  return new Error(message || otherwise, { cause: error })
}

/** Style that fetches something, and isn't a part of the drawing itself. */
const fetches = /url\((?!\s*['"]?#)/i

/**
 * The drawing without what a browser would fetch to show it: such an address could carry what stands on a
 * page, or what a model has read, to whoever owns it. Links stay, since they are followed on purpose.
 */
export function withoutAddresses(svg: string): string {
  const drawn = new DOMParser().parseFromString(svg, 'image/svg+xml').documentElement
  for (const part of drawn.querySelectorAll(':not(a)')) {
    for (const { name, value } of [...part.attributes]) {
      const isOutside = /(^|:)(href|src)$/.test(name) && !/^(#|data:)/i.test(value.trim())
      if (isOutside || fetches.test(value)) part.removeAttribute(name)
    }
  }
  return new XMLSerializer().serializeToString(drawn)
}

/** Draws a diagram from its source. Whatever is wrong with that comes as an error with a message. */
export async function renderDiagram(
  source: string,
  { theme = 'light', elementId = `diagram-${crypto.randomUUID()}` }: DiagramOptions = {},
): Promise<Pick<RenderResult, 'svg' | 'bindFunctions'>> {
  const { default: mermaid } = await import('mermaid')
  mermaid.initialize(diagramRendererConfig(theme))
  try {
    await mermaid.parse(source)
  } catch (error) {
    throw fault(error, 'The syntax of this diagram is invalid')
  }
  try {
    const { svg, bindFunctions } = await mermaid.render(elementId, source)
    return { svg: withoutAddresses(svg), bindFunctions }
  } catch (error) {
    throw fault(error, 'Failed to render diagram')
  } finally {
    document.getElementById(elementId)?.remove()
  }
}
