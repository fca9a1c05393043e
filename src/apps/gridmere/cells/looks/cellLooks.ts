import { shadeOf } from '#core/ui/shades.ts'
import { formatNumberValue, numberFormat } from '#lib/databases/formatNumber.ts'
import { findOption, optionOf } from '#lib/databases/model.ts'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { isFormulaError } from '#lib/formula/values.ts'
import { clamp } from '#lib/number.ts'
import { pageFigures } from '#lib/pageNotation.ts'
import { readList } from '#lib/read.ts'
import { isNumberBegun } from '#lib/tables/numberText.ts'
import type { CellDrawing, CellType } from '../../grid/cellTypes.ts'
import { ChoicePanel } from '../../grid/panels/ChoicePanel.tsx'
import { FormulaPanel } from '../formula/FormulaPanel.tsx'
import {
  isPicture,
  mailAddress,
  phoneAddress,
  phoneText,
  shortAddress,
  webAddress,
} from './contacts.ts'
import { DatePanel } from './DatePanel.tsx'
import { maxRatingOf, ratingOf } from './rating.ts'
import { StarsPanel } from './StarsPanel.tsx'
import './cellLooks.css'

type Drawn = string | Node

function fill(cell: HTMLElement, className: string, title: string, ...parts: Drawn[]): void {
  cell.className = className
  cell.title = title
  cell.replaceChildren(...parts)
}

function part(className: string, text = ''): HTMLSpanElement {
  const element = document.createElement('span')
  element.className = className
  element.textContent = text
  return element
}

function linkTo(address: string, text: string): HTMLAnchorElement {
  const link = document.createElement('a')
  link.href = address
  link.textContent = text
  // Cells are walked through by the grid's own keys.
  link.tabIndex = -1
  if (!/^https?:/i.test(address)) return link
  link.target = '_blank'
  link.rel = 'noopener noreferrer'
  return link
}

/** A year has no comma: only longer figures are grouped. */
const grouped = pageFigures({ maximumFractionDigits: 10, useGrouping: 'min2' })

const longTitle = (text: string) => (text.length > 16 ? text : '')

function drawAddress(cell: HTMLElement, { value, property }: CellDrawing): void {
  const text = cellText(property, value)
  const address = webAddress(value)
  const short = shortAddress(text)
  if (!address) fill(cell, '', longTitle(text), text)
  else if (isPicture(address)) {
    const link = linkTo(address, short.slice(0, 30))
    fill(cell, 'is-link', text, pictureAt(address), link)
  } else {
    const link = linkTo(address, short)
    fill(cell, 'is-link', text, part('sign is-web'), link, part('sign is-out'))
  }
}

function pictureAt(address: string): HTMLImageElement {
  const picture = document.createElement('img')
  picture.alt = ''
  picture.loading = 'lazy'
  picture.referrerPolicy = 'no-referrer'
  picture.onerror = () => picture.remove()
  picture.src = address
  return picture
}

const optionPills = ({ value, property }: CellDrawing) =>
  (property.type === 'select' ? [value] : readList(value))
    .flatMap((id) => findOption(property, id) ?? [])
    .map(({ name, color }) => {
      const pill = part('', name)
      pill.style.setProperty('--chip', shadeOf(color))
      return pill
    })

/** Room that the count of hidden pills needs. */
const countWidth = 28

/** Keeps the pills that fit and counts the others, once the cell has its width. */
function fitPills(cell: HTMLElement): void {
  const pills = [...cell.querySelectorAll<HTMLElement>('span:not(.is-more)')]
  cell.querySelector('.is-more')?.remove()
  for (const pill of pills) pill.hidden = false
  const last = pills.at(-1)
  const edge = cell.getBoundingClientRect().right
  if (pills.length < 2 || !last || !edge || last.getBoundingClientRect().right <= edge - 8) return
  const wide = pills.findIndex((pill) => pill.getBoundingClientRect().right > edge - countWidth)
  const shown = wide < 0 ? pills.length : Math.max(wide, 1)
  for (const pill of pills.slice(shown)) pill.hidden = true
  if (shown < pills.length) cell.append(part('is-more', `+${pills.length - shown}`))
}

let resized: ResizeObserver | undefined

/** Measures a cell when it comes to the screen, and again when its column gets another width. */
function keepFitting(cell: HTMLElement): void {
  resized ??= new ResizeObserver((entries) => {
    for (const { target } of entries) {
      if (target.classList.contains('is-pills')) fitPills(target as HTMLElement)
      else resized!.unobserve(target)
    }
  })
  // Once more where it was observed already: other pills stand in it now.
  resized.unobserve(cell)
  resized.observe(cell)
}

export const cellLooks: readonly CellType[] = [
  {
    types: ['number'],
    accepts: isNumberBegun,
    draw(cell, { value, property }) {
      if (typeof value !== 'number') return fill(cell, '', '', cellText(property, value))
      const text = formatNumberValue(value, numberFormat(property.options))
      const isWhole = Number(text.replace(/[^\d.-]/g, '')) === value
      fill(cell, 'is-number', isWhole ? longTitle(text) : ownWriting.plainNumber(value), text)
    },
  },
  {
    types: ['formula'],
    draw(cell, { value, property, linked }) {
      if (isFormulaError(value)) {
        return fill(cell, 'is-error is-failed', `${value.code} ${value.message}`, value.code)
      }
      const text = cellText(property, value, linked)
      if (typeof value !== 'number') return fill(cell, '', longTitle(text), text)
      // Without a format of its own, a result is grouped like the figures that it comes from.
      const isPlain = text === String(value) && Math.abs(value) < 1e15
      fill(cell, 'is-number', longTitle(text), isPlain ? grouped(value) : text)
    },
    Panel: FormulaPanel,
  },
  { types: ['url'], draw: drawAddress },
  {
    types: ['email'],
    draw(cell, { value, property }) {
      const text = cellText(property, value)
      if (!text) return fill(cell, '', '')
      const address = mailAddress(value)
      if (address) {
        return fill(
          cell,
          'is-link',
          text,
          part('sign is-mail'),
          linkTo(address, text),
          part('sign is-good'),
        )
      }
      fill(
        cell,
        'is-link',
        `${text} is no e-mail address`,
        part('sign is-mail'),
        text,
        part('sign is-bad'),
      )
    },
  },
  {
    types: ['phone'],
    draw(cell, { value }) {
      const text = phoneText(value)
      const address = phoneAddress(value)
      if (!text) return fill(cell, '', '')
      fill(
        cell,
        'is-link',
        longTitle(text),
        part('sign is-phone'),
        address ? linkTo(address, text) : text,
      )
    },
  },
  {
    types: ['date'],
    draw(cell, { value, property }) {
      const text = cellText(property, value)
      fill(cell, '', longTitle(text), text)
    },
    Panel: DatePanel,
  },
  {
    types: ['multiselect'],
    draw(cell, drawing) {
      const pills = optionPills(drawing)
      const title = pills.length > 1 ? pills.map(({ textContent }) => textContent).join(', ') : ''
      fill(cell, 'is-chips is-pills', title, ...pills)
      if (pills.length > 1) keepFitting(cell)
    },
    Panel: ChoicePanel,
  },
  {
    types: ['rating'],
    draw(cell, drawing) {
      const filled = clamp(ratingOf(drawing.value), 0, maxRatingOf(drawing.property))
      const stars = Array.from({ length: maxRatingOf(drawing.property) }, (_, index) =>
        part(index < filled ? 'is-filled' : '', '★'),
      )
      fill(cell, 'is-rating', `${filled} of ${stars.length}`, ...stars)
    },
    Panel: StarsPanel,
    byKey(key, drawing) {
      if (key === 'Delete' || key === 'Backspace') return 0
      return /^\d$/.test(key) && Number(key) <= maxRatingOf(drawing.property)
        ? Number(key)
        : undefined
    },
    byPress({ target }, { value }) {
      const star = (target as Element).closest('.is-rating > span')
      if (!star) return undefined
      const place = [...star.parentElement!.children].indexOf(star) + 1
      return place === ratingOf(value) ? 0 : place
    },
  },
  {
    types: ['progress'],
    accepts: isNumberBegun,
    draw(cell, { value, property }) {
      const share = typeof value === 'number' ? clamp(value, 0, 100) : 0
      if (optionOf(property, 'progressDisplay') === 'number') {
        return fill(cell, 'is-number', '', `${Math.round(share)}%`)
      }
      const bar = part(share > 0 ? 'is-bar has-knob' : 'is-bar')
      bar.style.setProperty('--share', `${share}%`)
      fill(cell, 'is-share', '', part('share', `${Math.round(share)}%`), bar)
    },
    byPress({ target, clientX }) {
      const bar = (target as Element).closest('.is-bar')?.getBoundingClientRect()
      return bar && clamp(Math.round((100 * (clientX - bar.left)) / bar.width), 0, 100)
    },
  },
]
