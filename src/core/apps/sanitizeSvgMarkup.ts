import DOMPurify, { type Config } from 'dompurify'

/** Whether a text looks like SVG at all; it says nothing about safety. */
export const isSvgMarkup = (text: string): boolean =>
  /<svg[\s>]/i.test(text) && /<\/svg>/i.test(text)

const allowed: Config & { RETURN_DOM_FRAGMENT: true } = {
  USE_PROFILES: { svg: true, svgFilters: true },
  ADD_TAGS: ['use'],
  // Links lead to https or to a part of the drawing; other values, such as colours, have no scheme.
  ALLOWED_URI_REGEXP: /^(?:https:|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
  RETURN_DOM_FRAGMENT: true,
}

/**
 * What could fetch something, in a style sheet or an attribute that is read as style ("fill", "mask"): all but a part
 * of the drawing itself. Drawing programs put their colours there.
 */
const fetches = /\\|url\((?!\s*['"]?#)|image(?:-set)?\(|src\(/i
/** Where an address may lead: into the drawing, to a picture that it brings along, and for links anywhere. */
const mayLead = ({ localName }: Element, address: string) =>
  localName === 'a' || /^\s*(?:#|data:image\/(?:png|jpeg|gif|webp)[;,])/i.test(address)

/**
 * Cleans a drawing that someone else uploaded: only elements and attributes known to be harmless
 * stay. It then takes the size of its place. Nothing when it is no well-formed drawing.
 * Show it with `OverrideSvgIcon`, which keeps its style sheet from the rest of the page.
 */
export function sanitizeSvgMarkup(text: string | null | undefined): string | undefined {
  if (!text?.includes('<svg')) return undefined
  const parsed = new DOMParser().parseFromString(text, 'image/svg+xml')
  const source = parsed.querySelector('svg')
  if (!source || parsed.querySelector('parsererror')) return undefined
  const svg = DOMPurify.sanitize(source.outerHTML, allowed)?.querySelector('svg')
  if (!svg) return undefined
  for (const sheet of svg.querySelectorAll('style')) {
    const rules = sheet.textContent ?? ''
    if (rules.includes('@') || fetches.test(rules)) sheet.remove()
  }
  for (const element of [svg, ...svg.querySelectorAll('*')]) {
    for (const { name, value } of [...element.attributes]) {
      const isAddress = /(?:^|:)(?:href|src)$/i.test(name)
      if (isAddress ? !mayLead(element, value) : fetches.test(value)) element.removeAttribute(name)
    }
  }
  svg.removeAttribute('width')
  svg.removeAttribute('height')
  if (!svg.hasAttribute('viewBox')) svg.setAttribute('viewBox', '0 0 24 24')
  return svg.outerHTML.trim()
}
