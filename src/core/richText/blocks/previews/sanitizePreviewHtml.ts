import DOMPurify from 'dompurify'

const tags =
  'a b blockquote br code col colgroup dd del div dl dt em figcaption figure h1 h2 h3 h4 h5 h6 hr i img ins li ol p pre s span strong sub sup table tbody td tfoot th thead tr u ul'
const attributes = 'alt colspan height href id rowspan src title width'

const mayLead = /^\s*(https?:|mailto:|tel:|#)/i
const mayLoad = /^\s*(https?:|data:image\/)/i

/** What a converted document may show: text, tables, pictures and links, and nothing that could act. */
export function sanitizePreviewHtml(html: string): string {
  const clean = DOMPurify.sanitize(html, {
    ALLOWED_TAGS: tags.split(' '),
    ALLOWED_ATTR: attributes.split(' '),
    ALLOW_ARIA_ATTR: false,
    ALLOW_DATA_ATTR: false,
    RETURN_DOM_FRAGMENT: true,
  }) as DocumentFragment
  for (const element of clean.querySelectorAll('[src]')) {
    if (!mayLoad.test(element.getAttribute('src') ?? '')) element.removeAttribute('src')
  }
  for (const link of clean.querySelectorAll('[href]')) {
    if (!mayLead.test(link.getAttribute('href') ?? '')) link.removeAttribute('href')
    else {
      link.setAttribute('target', '_blank')
      link.setAttribute('rel', 'noopener noreferrer')
    }
  }
  const holder = document.createElement('div')
  holder.append(clean)
  return holder.innerHTML
}
