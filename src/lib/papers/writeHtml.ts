import { toBase64 } from '../base64.ts'
import { escapeHtml } from '../text.ts'
import { isCovered, placesBelow } from './cells.ts'
import { isRightToLeftLanguage } from './direction.ts'
import { blocksOf } from './list.ts'
import {
  type Align,
  type Block,
  defaultFooter,
  defaultMargin,
  indentStep,
  type PageLine,
  type Paper,
  type Party,
  pageSize,
  type Signatures,
  type Table,
  type Words,
} from './paper.ts'
import { readPicture, sizeOfPicture } from './picture.ts'
import { isPageNumber, plainText, runsOf } from './words.ts'

/**
 * Writes a paper as a page of its own, to look at in a frame or to print. It holds all that it
 * shows and runs nothing.
 */
export function writeHtml(paper: Paper): string {
  const width = pageSize(paper).width - 2 * (paper.margin ?? defaultMargin)
  const blocks = paper.blocks.map((block) => writeBlock(block, width))
  const watermark = paper.watermark
    ? [`<div class="watermark">${write(paper.watermark)}</div>`]
    : []
  const style = [
    hexColour(paper.colour, (colour) => `h1, h2, h3 { color: ${colour} }`),
    hexColour(paper.linkColour, (colour) => `a { color: ${colour} }`),
  ].join(' ')
  return htmlPage(paper, [...watermark, ...blocks].join('\n'), style)
}

const hexColour = (colour = '', rule: (colour: string) => string) =>
  /^#[\da-f]{3,8}$/i.test(colour) ? rule(colour) : ''

/** The same page around content that was written elsewhere, with its own style after the usual one. */
export function htmlPage(paper: Omit<Paper, 'blocks'>, content: string, style = ''): string {
  const { width, height } = pageSize(paper)
  const { margin = defaultMargin, header = {}, footer = defaultFooter } = paper
  const direction = isRightToLeftLanguage(paper.language) ? 'rtl' : 'ltr'
  return `<!doctype html>
<html lang="${escapeHtml(paper.language ?? 'en')}" dir="${direction}">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; style-src 'unsafe-inline'">
<title>${escapeHtml(plainText(paper.title))}</title>
<style>
@page {
  size: ${width}mm ${height}mm;
  margin: ${margin}mm;
  ${marginBoxes('top', header, direction)}
  ${marginBoxes('bottom', footer, direction)}
}
${css(paper.face === 'sans')}${style}
@media screen {
  /* Lets the colour around a preview through, in both themes. */
  html { background: rgb(128 128 128 / 12%) }
  body { width: ${width}mm; min-height: ${height}mm; padding: ${margin}mm; margin: 8mm auto }
}
</style>
</head>
<body>
${content}
</body>
</html>
`
}

const css = (isSans: boolean) => `* { box-sizing: border-box }
body {
  margin: 0; background: #fff; color: #000; overflow-wrap: anywhere; orphans: 2; widows: 2;
  font: 10.5pt/1.45 ${isSans ? "'Noto Sans', Inter, Arial, sans-serif" : "'Noto Serif', Georgia, 'Times New Roman', serif"};
}
h1, h2, h3 { line-height: 1.3; break-after: avoid; margin: 5mm 0 1.8mm }
h1 { font-size: 17pt; margin: 0 0 5mm } h2 { font-size: 12pt } h3 { font-size: 10.5pt }
p, ul, ol, img { margin: 0 0 2.8mm } p { white-space: pre-wrap } li > * { margin-bottom: 1.2mm }
ul, ol { padding-inline-start: 7mm }
ul { list-style: disc }
@counter-style letters { system: extends lower-alpha; prefix: '('; suffix: ') ' }
li.open { list-style-type: '☐  ' } li.done { list-style-type: '☒  ' }
ol.letters { list-style: letters }
.small { font-size: 8.5pt }
blockquote { margin: 0 10mm 2.8mm; font-style: italic }
a { color: #1d4ed8 }
img { display: block; max-width: 100%; break-inside: avoid }
.start { text-align: start } .center { text-align: center } .end { text-align: end }
.justify { text-align: justify }
img.center { margin-inline: auto } img.end { margin-inline-start: auto }
table { width: 100%; border-collapse: collapse; font-size: 9pt; line-height: 1.35; margin: 0 0 4mm; font-variant-numeric: tabular-nums }
tr { break-inside: avoid }
th, td { padding: 1.1mm 1.6mm; text-align: start; vertical-align: top; border-bottom: .2mm solid #c9ced6 }
th { background: #f1f3f6; border-color: #000; print-color-adjust: exact }
tfoot { display: table-row-group; font-weight: 700 } tfoot td { border: 0 } tfoot tr:first-child td { border-top: .25mm solid #000 }
.signatures { display: grid; grid-template-columns: 1fr 1fr; gap: 8mm 12mm; margin: 4mm 0; break-inside: avoid }
.signatures > div { display: grid; grid-template-rows: subgrid; grid-row: span 4; gap: 0; break-inside: avoid }
.line { height: 15mm; border-bottom: .25mm solid; margin-bottom: 1mm }
.blank { display: flex; gap: 2mm; margin-top: 1.5mm } .blank::after { content: ''; flex: 1; border-bottom: .25mm solid }
.field { display: inline-block; padding: .5mm 1mm; border: .2mm solid #6b7280; border-radius: .8mm; font: 6.5pt sans-serif; vertical-align: bottom }
mark { background: #fef08a; color: inherit; print-color-adjust: exact }
hr { border: 0; border-top: .2mm solid #c9ced6; margin: 2.5mm 0 }
.watermark { position: fixed; inset: 0; z-index: -1; display: grid; place-items: center; color: #ebecef; font: bold 60pt sans-serif; rotate: -30deg; white-space: nowrap; print-color-adjust: exact }
.break { break-after: page }
@media screen { .break { border-top: .3mm dashed #b6bcc8; margin: 6mm 0 } }`

/** Headers and footers of printed pages, where the printer counts the pages. */
function marginBoxes(edge: 'top' | 'bottom', line: PageLine, direction: 'ltr' | 'rtl'): string {
  const sides =
    direction === 'ltr'
      ? ({ start: 'left', center: 'center', end: 'right' } as const)
      : ({ start: 'right', center: 'center', end: 'left' } as const)
  return (['start', 'center', 'end'] as const)
    .filter((side) => line[side])
    .map((side) => {
      const words = line[side]!
      const parts = typeof words === 'string' ? [words] : words
      const content = parts.map((part) => {
        if (isPageNumber(part)) return `counter(${part.count})`
        // As numbers, so that no text can end the rule that it stands in.
        const codes = [...plainText([part])].map(
          (letter) => `\\${letter.codePointAt(0)!.toString(16)} `,
        )
        return `"${codes.join('')}"`
      })
      return `@${edge}-${sides[side]} { content: ${content.join(' ')}; font: 8pt sans-serif; color: #4b5563 }`
    })
    .join('\n  ')
}

function writeBlock(block: Block, width: number): string {
  switch (block.kind) {
    case 'heading':
      return `<h${block.level}${attributes(block.align)}${indentOf(block)}>${write(block.text)}</h${block.level}>`
    case 'paragraph':
      return `<p${attributes(block.align, block.small && 'small')}${indentOf(block)}>${write(block.text) || '<br>'}</p>`
    case 'quote':
      return `<blockquote dir="auto">${write(block.text)}</blockquote>`
    case 'list': {
      const items = block.items.map((item, i) => {
        const blocks = blocksOf(item)
        const box = block.checked && ` class="${block.checked[i] ? 'done' : 'open'}"`
        return `<li${box ?? ''}>${blocks.map((inner) => writeBlock(inner, width - 7)).join('')}</li>`
      })
      const tag = block.marks === 'bullets' ? 'ul' : 'ol'
      const start = (block.start ?? 1) === 1 ? '' : ` start="${block.start}"`
      return `<${tag} class="${block.marks}"${start}>${items.join('\n')}</${tag}>`
    }
    case 'table':
      return writeTable(block)
    case 'signatures':
      return `<div class="signatures">${block.parties.map((party) => writeParty(party, block.labels)).join('\n')}</div>`
    case 'picture': {
      const { bytes, kind } = readPicture(block.source)
      const size = sizeOfPicture(block, width, 240)
      const address = `data:image/${kind === 'jpg' ? 'jpeg' : 'png'};base64,${toBase64(bytes)}`
      return `<img class="${block.align ?? 'start'}" style="width:${size.width.toFixed(2)}mm" alt="${escapeHtml(block.description)}" src="${address}">`
    }
    case 'rule':
      return '<hr>'
    case 'pageBreak':
      return '<div class="break"></div>'
  }
}

const indentOf = ({ indent }: { indent?: number }) =>
  indent ? ` style="margin-inline-start:${indent * indentStep}mm"` : ''

const attributes = (...classes: (Align | 'small' | false | undefined)[]) => {
  const names = classes.filter(Boolean).join(' ')
  return ` dir="auto"${names && ` class="${names}"`}`
}

function writeTable({ columns, rows, totals = [], cells: looks = [] }: Table): string {
  const covered = placesBelow(looks)
  const cells = (row: readonly Words[], tag: 'td' | 'th', own: Table['cells'] = [], y = 0) =>
    columns
      .map(({ align: usual = 'start', width }, i) => {
        if (isCovered(own[y], i) || (own === looks && covered.has(`${i},${y}`))) return ''
        const { align = usual, span = 1, rows: down = 1 } = own[y]?.[i] ?? {}
        const style = tag === 'th' && width ? ` style="width:${width}mm"` : ''
        const over = `${span > 1 ? ` colspan="${span}"` : ''}${down > 1 ? ` rowspan="${down}"` : ''}`
        return `<${tag} class="${align}"${style}${over}><bdi>${write(row[i] ?? '')}</bdi></${tag}>`
      })
      .join('')
  const lines = (all: Words[][], own?: Table['cells']) =>
    all.map((row, y) => `<tr>${cells(row, 'td', own, y)}</tr>`).join('\n')
  const titles = columns.map(({ title }) => title ?? '')
  return `<table>
${titles.some(Boolean) ? `<thead><tr>${cells(titles, 'th', [columns.map(({ span }) => ({ span }))])}</tr></thead>` : ''}
<tbody>${lines(rows, looks)}</tbody>
${totals.length > 0 ? `<tfoot>${lines(totals)}</tfoot>` : ''}
</table>`
}

function writeParty(
  { heading = '', name, title }: Party,
  { name: nameLabel = 'Name:', date = 'Date:' }: Signatures['labels'] = {},
): string {
  const blank = (label: string) => `<div class="blank">${write(label)}</div>`
  return `<div>
<strong><bdi>${write(heading)}</bdi></strong>
<div class="line"></div>
<div>${name ? `<bdi>${write(name)}</bdi>` : blank(nameLabel)}${title ? `<div><bdi>${write(title)}</bdi></div>` : ''}</div>
${blank(date)}
</div>`
}

const write = (words: Words): string =>
  runsOf(words)
    .map(({ text, bold, italic, underline, strike, link, size, highlight, field }) => {
      let html = escapeHtml(text).replaceAll('\n', '<br>')
      if (field) {
        return `<span class="field" style="width:${field.width}mm;height:${field.height}mm">${html}</span>`
      }
      if (size) html = `<span style="font-size:${size}pt">${html}</span>`
      if (highlight) html = `<mark>${html}</mark>`
      if (bold) html = `<strong>${html}</strong>`
      if (italic) html = `<em>${html}</em>`
      if (underline) html = `<u>${html}</u>`
      if (strike) html = `<s>${html}</s>`
      if (!link) return html
      return `<a href="${escapeHtml(link)}" target="_blank" rel="noopener noreferrer">${html}</a>`
    })
    .join('')
