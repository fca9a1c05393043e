import { escapeHtml } from '#lib/text.ts'
import type { ResolvedSignatory } from './signatories.ts'

export function signatureBlocksHtml(signatories: readonly ResolvedSignatory[]): string {
  if (signatories.length === 0) return ''
  const label = (html: string) => `<div class="ptn-sig-label">${html}</div>`
  const line = '<div class="ptn-sig-line"></div>'
  const strong = (text: string) => `<strong>${escapeHtml(text)}</strong>`
  const blocks = signatories.map(({ key, name, role, title, entity }) => {
    const person = strong(name || key)
    const rows =
      title || entity
        ? [
            entity && label(`For and on behalf of ${strong(entity)}`),
            line,
            label(`Name: ${person}`),
            title && label(`Title: ${escapeHtml(title)}`),
          ]
        : [line, label(role ? `${person} — ${escapeHtml(role)}` : person)]
    return `<div class="ptn-sig-block">${[...rows, label(`Date: ${'_'.repeat(18)}`)].filter(Boolean).join('')}</div>`
  })
  return `<div class="ptn-signatures"><h2>Signatures</h2>${blocks.join('')}</div>`
}

/** How an agreement looks, beside what all papers have in common. */
export const agreementStyle = `
h1, h3 { text-align: center } h1 { text-transform: uppercase } h3 { color: #4b5563 }
p, li { text-align: justify }
ol { list-style-type: lower-alpha }
hr { break-after: page; border: 0; margin: 0 }
@media screen { hr { border-top: .3mm dashed #b6bcc8; margin: 6mm 0 } }
.ptn-var { white-space: nowrap }
.ptn-signatures { margin-top: 8mm }
.ptn-sig-block { display: inline-block; vertical-align: top; width: 45%; margin: 4mm 2% 0; break-inside: avoid }
.ptn-sig-line { height: 14mm; border-bottom: .25mm solid; margin-bottom: 1.5mm }
.ptn-sig-label { font-size: 9pt; color: #4b5563; margin-top: 1mm } .ptn-sig-label strong { color: #000 }`
