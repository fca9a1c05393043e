import { toBase64 } from '../../base64.ts'
import { readPicture } from '../../papers/picture.ts'
import { htmlPage } from '../../papers/writeHtml.ts'
import { escapeHtml } from '../../text.ts'
import { mixColors, readableOnWhite, textOn } from './paperColors.ts'
import type { PaperParty, TradePaper } from './TradePaper.ts'

const families = {
  sans: "'Noto Sans', Inter, Arial, sans-serif",
  serif: "'Noto Serif', Georgia, serif",
  mixed: "'Noto Sans', Inter, Arial, sans-serif",
  mono: "'JetBrains Mono', ui-monospace, monospace",
}
const logoHeights = { sm: 10, md: 15, lg: 22 }

const party = ({ name, lines }: PaperParty, label = '') =>
  `${label && `<small>${escapeHtml(label)}</small>`}<b>${escapeHtml(name)}</b>${lines
    .map((line) => `<div>${escapeHtml(line)}</div>`)
    .join('')}`

function logoOf({ logo }: TradePaper['company']): string {
  if (!logo) return ''
  const { bytes, kind } = readPicture(logo)
  return `<img alt="" src="data:image/${kind === 'jpg' ? 'jpeg' : 'png'};base64,${toBase64(bytes)}">`
}

const cells = (tag: 'th' | 'td', texts: readonly string[], { columns }: TradePaper) =>
  texts
    .map(
      (text, at) =>
        `<${tag}${columns[at]?.isFigure ? ' class="end"' : ''}>${escapeHtml(text)}</${tag}>`,
    )
    .join('')

/**
 * Writes a paper of trade as a page, to be looked at while its design is chosen. What is printed and mailed
 * is the PDF of `drawTradePaper`, which has the same parts in the same places.
 */
export function writeTradePaperHtml(paper: TradePaper): string {
  const { design, company, language } = paper
  const isCentered = design.templateId === 'classic'
  const isTight = design.templateId === 'compact' || design.density === 'compact'
  const accent = design.templateId === 'minimal' ? '#16191f' : readableOnWhite(design.accentColor)
  const head = {
    modern: `background: ${accent}; color: ${textOn(accent)}`,
    compact: `background: ${mixColors(accent, 0.1)}; color: ${accent}`,
  }[design.templateId]
  const style = `
html { background: #fff } html body { margin: 0; min-height: 297mm }
body { font: ${isTight ? 8.5 : 9.5}pt/1.38 ${families[design.font]}; color: #16191f; position: relative; border-top: ${design.templateId === 'modern' ? `3mm solid ${accent}` : '0'} }
header, .sides { display: flex; justify-content: space-between; gap: 8mm; margin-bottom: 9mm }
header { color: #5b6472 } header b { display: block; color: #16191f; font-size: 12pt }
header img { height: ${logoHeights[design.logoSize]}mm; margin-bottom: 3mm }
h1 { color: ${accent}; font-size: 22pt; line-height: 1.2; margin: 0; font-family: ${design.font === 'mixed' ? families.serif : 'inherit'} }
small { display: block; color: #5b6472; font-size: 8pt } .sides > * { flex: 1 } .sides b { display: block }
dl { display: grid; grid-template-columns: auto 1fr; gap: 1mm 6mm; margin: 0 } dt { color: #5b6472 } dd { margin: 0; text-align: end }
th { ${head ?? `background: none; color: ${accent}; border-bottom: .4mm solid ${accent}`} } td { border-color: #d5d9e0 }
td, th { padding: ${isTight ? 1.1 : 1.9}mm 2mm }
.sums { width: 84mm; margin-inline-start: auto; column-gap: 0 } .sums dt, .sums dd { padding: .6mm 2.5mm }
.sums .main { background: ${mixColors(accent, 0.08)}; color: ${accent}; font-weight: 700 }
.stamp { display: inline-block; margin-top: 2mm; padding: 1mm 3mm; border: .5mm solid ${accent}; border-radius: 1.2mm; color: ${accent}; font-weight: 700 }
.sign { width: 70mm; margin-top: 16mm; padding-top: 1mm; border-top: .2mm solid #5b6472 }
footer { position: absolute; bottom: 10mm; color: #5b6472; font-size: 8pt }
${isCentered ? `header { flex-direction: column; align-items: center; text-align: center; border-bottom: 1mm double ${accent}; padding-bottom: 3mm } header .end { text-align: center } h1 { font-size: 18pt }` : ''}`
  const facts = paper.facts
    .map(([name, value]) => `<dt>${escapeHtml(name)}</dt><dd>${escapeHtml(value)}</dd>`)
    .join('')
  const sums = paper.sums
    .map(({ label, value, isMain }) => {
      const look = isMain ? ' class="main"' : ''
      return `<dt${look}>${escapeHtml(label)}</dt><dd${look}>${escapeHtml(value)}</dd>`
    })
    .join('')
  const content = [
    paper.watermark && `<div class="watermark">${escapeHtml(paper.watermark)}</div>`,
    `<header><div>${logoOf(company)}${party(company)}</div><div class="end"><h1>${escapeHtml(paper.title)}</h1>${escapeHtml(paper.number)}${
      paper.stamp ? `<br><span class="stamp">${escapeHtml(paper.stamp)}</span>` : ''
    }</div></header>`,
    `<div class="sides"><div>${paper.party ? party(paper.party, paper.party.label) : ''}</div><dl>${facts}</dl></div>`,
    paper.columns.length > 0 &&
      `<table><thead><tr>${cells(
        'th',
        paper.columns.map(({ title }) => title),
        paper,
      )}</tr></thead><tbody>${paper.rows
        .map((row) => `<tr>${cells('td', row, paper)}</tr>`)
        .join('')}</tbody></table>`,
    `<dl class="sums">${sums}</dl>`,
    ...paper.texts.map(
      ({ title, text }) => `<p><small>${escapeHtml(title)}</small>${escapeHtml(text)}</p>`,
    ),
    ...paper.signatures.map((label) => `<div class="sign">${escapeHtml(label)}</div>`),
    `<footer>${escapeHtml(paper.footer)}</footer>`,
  ]
  return htmlPage({ title: paper.title, language }, content.filter(Boolean).join('\n'), style)
}
