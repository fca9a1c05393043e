/*
 * Lets people pick a ready card, fill in its fields and put it on the slide. A click goes from
 * `CardTile` through `CardExplorer` up to `CardGallery`, which inserts a card without fields at
 * once and opens `CardConfigurator` for the others. A drag carries just the id of the template,
 * and `dropCard` looks the card up again. Both ways end in `insertCard`. `CardGallery` holds which
 * card is chosen and which is hovered, and shows a large preview of the latter beside the panel.
 */
import { ArrowLeft, ChevronDown, ChevronRight, LayoutGrid, Plus, SearchX, X } from 'lucide-react'
import { AnimatePresence, motion } from 'motion/react'
import { useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { readObject, readText } from '#lib/read.ts'
import type { Point } from '#lib/shapes/box.ts'
import { type DeckControl, inTheme, useDeck } from '../editor/deckControl.ts'
import { PlacedElement } from '../elements/ElementDrawing.tsx'
import { slideHeight, slideWidth } from '../model/slide.ts'
import { applyCardFields, type CardTemplate, cardBounds, cardTemplates } from './cardTemplates.ts'

/** What a dragged card is known by. */
export const cardDragType = 'application/deckora-card'

/** Puts a card on the slide as one group, around a point or in the middle. */
export function insertCard(deck: DeckControl, card: CardTemplate, at?: Point): void {
  // The elements of a card needn't start at 0, so this corner is taken off each of them below: an
  // element at x 120 in a card that begins at x 100 gets x 20 in the group.
  const { x, y, w, h } = cardBounds(card)
  const { elements } = inTheme({ elements: card.elements }, deck.lists().theme)
  // The point is the centre of the card, not its corner. A card of 300 by 200 put at (400, 250)
  // gets its corner at (250, 150).
  const middle = at ?? { x: slideWidth / 2, y: slideHeight / 2 }
  // One group, so the card is added as a single element. The ids of its children are just their
  // positions, which makes them unique within this group but not across the slide.
  deck.add([
    {
      type: 'group',
      x: Math.round(middle.x - w / 2),
      y: Math.round(middle.y - h / 2),
      width: Math.round(w),
      height: Math.round(h),
      rotation: 0,
      locked: false,
      content: {
        children: elements.map((element, i) => ({
          ...element,
          id: `${i}`,
          x: element.x - x,
          y: element.y - y,
        })),
      },
      style: {},
    },
  ])
}

/**
 * Puts a dragged card around the point where it was let go. Text that isn't JSON and an id that no
 * template has both leave the slide as it is. A card with fields skips the configurator on this
 * way and keeps the words of its template.
 */
export function dropCard(deck: DeckControl, data: string, at: Point): void {
  let id = ''
  try {
    id = readText(readObject(JSON.parse(data)).templateId, '')
  } catch {
    return
  }
  const card = cardTemplates.find((each) => each.id === id)
  if (card) insertCard(deck, card, at)
}

/** A card as it will stand on the slide. */
export function CardPreview({ template, width }: { template: CardTemplate; width: number }) {
  const { theme } = useDeck().lists()
  const { x, y, w, h } = cardBounds(template)
  // One factor for both directions keeps the proportions: a card of 400 by 200 shown 116 wide has
  // a scale of 0.29 and is 58 high. The elements are drawn at full size and then shrunk from the
  // top left corner, so lines of text break where they do on the slide.
  const scale = width / w
  const { elements } = inTheme({ elements: template.elements }, theme)
  return (
    <span
      className="slide relative block overflow-hidden rounded-md"
      style={{ width, height: h * scale, background: theme.colors.background }}
    >
      <span
        className="pointer-events-none absolute top-0 left-0 block origin-top-left"
        style={{ width: w, height: h, scale }}
      >
        {elements.map((element, i) => {
          // Built from the template and the position, so it stays the same from render to render
          // and differs between two cards.
          const id = `preview-${template.id}-${i}`
          return (
            <PlacedElement
              key={id}
              element={{ ...element, id, x: element.x - x, y: element.y - y }}
            />
          )
        })}
      </span>
    </span>
  )
}

/**
 * The end of the drag finds the copy by this id and removes it. One fixed id will do, since a
 * pointer drags one card at a time.
 */
const ghostId = '__deckora-card-drag-ghost__'

interface CardTileProps {
  template: CardTemplate
  onSelect: () => void
  /**
   * Hands over where the tile stands in the window, which `HoverPreview` needs to line up with it.
   */
  onHover: (rect: DOMRect) => void
  onLeave: () => void
  isHovered: boolean
}

function CardTile({ template, onSelect, onHover, onLeave, isHovered }: CardTileProps) {
  const preview = useRef<HTMLSpanElement>(null)
  const drag = ({ dataTransfer }: React.DragEvent) => {
    dataTransfer.setData(cardDragType, JSON.stringify({ templateId: template.id }))
    dataTransfer.effectAllowed = 'copy'
    const ghost = preview.current?.cloneNode(true) as HTMLElement | undefined
    // The data is set by now, so without a copy the drag still works, with the picture that the
    // browser makes itself.
    if (!ghost) return
    ghost.id = ghostId
    // Inline declarations win over the classes that the copy brings along, such as `relative`. It
    // has to be rendered to serve as a picture, so it stands far outside the window and isn't
    // hidden.
    ghost.style.cssText +=
      ';position:fixed;top:-1000px;left:-1000px;width:180px;overflow:hidden;pointer-events:none;z-index:99999'
    document.body.append(ghost)
    // Comes after the append, because browsers draw the picture from an element in the document.
    // The pointer holds it at 90, half of its 180 pixels of width, and 60 from the top.
    dataTransfer.setDragImage(ghost, 90, 60)
  }
  return (
    <button
      type="button"
      draggable
      onClick={onSelect}
      onPointerEnter={(event) => onHover(event.currentTarget.getBoundingClientRect())}
      onPointerLeave={onLeave}
      onDragStart={drag}
      onDragEnd={() => document.getElementById(ghostId)?.remove()}
      className="flex min-w-0 flex-col rounded-lg border p-1 text-left hover:bg-accent"
    >
      <span aria-hidden ref={preview} className="relative mx-auto block">
        <CardPreview template={template} width={116} />
        {isHovered && (
          <span className="absolute inset-0 grid place-items-center rounded-md bg-black/35">
            <span className="flex items-center gap-1 rounded-full bg-popover px-2 py-0.5 text-2xs">
              <Plus aria-hidden className="size-3" />
              {template.fields?.length ? 'Customize' : 'Insert'}
            </span>
          </span>
        )}
      </span>
      <span className="mt-1 block truncate px-1 text-xs">{template.name}</span>
    </button>
  )
}

interface CardExplorerProps {
  onSelect: (template: CardTemplate) => void
  onClose: () => void
  onHover: (template: CardTemplate, rect: DOMRect) => void
  onLeave: () => void
  hoveredId?: string
}

function CardExplorer({ onSelect, onClose, onHover, onLeave, hoveredId }: CardExplorerProps) {
  const [search, setSearch] = useState('')
  // Holds the closed categories and not the open ones, so each starts open without being listed.
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set())
  // An empty query is part of any text, so without a search all cards are found. Names and
  // descriptions are searched, categories are not.
  const query = search.trim().toLowerCase()
  const found = cardTemplates.filter(({ name, description }) =>
    `${name}\n${description}`.toLowerCase().includes(query),
  )
  // Categories stand in the order in which their first found card comes in `cardTemplates`. One
  // without a match has no group and disappears.
  const groups = [...Map.groupBy(found, ({ category }) => category)]
  return (
    <>
      <header className="flex h-11 shrink-0 items-center gap-2 border-b pr-1.5 pl-3">
        <LayoutGrid aria-hidden className="size-4 text-muted-foreground" />
        <h2 className="font-medium">Cards</h2>
        <span className="rounded-full bg-muted px-1.5 text-xs tabular-nums">{found.length}</span>
        <IconButton icon={X} label="Close" size="icon-sm" className="ml-auto" onClick={onClose} />
      </header>
      <div className="p-3 pb-0">
        <SearchField
          label="Search templates..."
          value={search}
          onValueChange={setSearch}
          className="w-full"
        />
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto p-3">
        {groups.map(([category, cards]) => {
          // During a search each category is open, or a match could hide in a closed one. `closed`
          // isn't touched meanwhile and counts again once the field is empty.
          const isOpen = query !== '' || !closed.has(category)
          const Sign = isOpen ? ChevronDown : ChevronRight
          return (
            <section key={category} className="mb-3">
              <button
                type="button"
                aria-expanded={isOpen}
                onClick={() => {
                  // A click during a search would change `closed` with nothing to see, and the
                  // category would surprise people afterwards.
                  if (query) return
                  const next = new Set(closed)
                  // `delete` tells whether the category was in the set: if so, it is open now, and
                  // if not, it is added and closes. This works on a copy, as React skips a render
                  // when it gets the same set back.
                  if (!next.delete(category)) next.add(category)
                  setClosed(next)
                }}
                className="mb-1.5 flex w-full items-center gap-1 text-muted-foreground text-xs"
              >
                <Sign aria-hidden className="size-3.5" />
                {category}
                <span className="ml-auto tabular-nums">{cards.length}</span>
              </button>
              {isOpen && (
                <div className="grid grid-cols-2 gap-2">
                  {cards.map((card) => (
                    <CardTile
                      key={card.id}
                      template={card}
                      onSelect={() => onSelect(card)}
                      onHover={(rect) => onHover(card, rect)}
                      onLeave={onLeave}
                      isHovered={hoveredId === card.id}
                    />
                  ))}
                </div>
              )}
            </section>
          )
        })}
        {found.length === 0 && (
          <p className="flex flex-col items-center gap-2 py-10 text-center text-muted-foreground">
            <SearchX aria-hidden className="size-10 opacity-40" />
            No cards match “{search.trim()}”
          </p>
        )}
      </div>
    </>
  )
}

interface CardConfiguratorProps {
  template: CardTemplate
  /**
   * Gets the template as it was, with the values beside it; filling them in is left to the caller.
   */
  onInsert: (template: CardTemplate, values: Record<string, string>) => void
  onBack: () => void
  onClose: () => void
}

function CardConfigurator({ template, onInsert, onBack, onClose }: CardConfiguratorProps) {
  const { fields = [], elements, name } = template
  // Opens the form with the words that the card already has. An index without an element reads as
  // `undefined` and doesn't throw. This runs on mount alone, so another template in a mounted
  // configurator would keep the old values.
  const [values, setValues] = useState<Record<string, string>>(() =>
    Object.fromEntries(
      fields.map(({ key, elementIndex }) => [
        key,
        readText(elements[elementIndex]?.content.text, ''),
      ]),
    ),
  )
  return (
    <>
      <header className="flex h-11 shrink-0 items-center gap-1 border-b px-1.5">
        <IconButton icon={ArrowLeft} label="Back" size="icon-sm" onClick={onBack} />
        <h2 className="min-w-0 flex-1 truncate font-medium">{name}</h2>
        <IconButton icon={X} label="Close" size="icon-sm" onClick={onClose} />
      </header>
      <div className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto p-3">
        <CardPreview template={applyCardFields(template, values)} width={258} />
        {fields.length > 0 && <h3 className="font-medium">Edit Fields</h3>}
        {fields.map(({ key, label, type, placeholder }) => {
          const common = { placeholder, value: values[key] ?? '' }
          // The preview above is made from the same values with `applyCardFields`, as is the card
          // that gets inserted, so each keystroke shows what will stand on the slide.
          const set = (text: string) => setValues({ ...values, [key]: text })
          return (
            <Field key={key} label={label}>
              {type === 'textarea' ? (
                <Textarea rows={3} {...common} onChange={({ target }) => set(target.value)} />
              ) : (
                <Input {...common} onValueChange={set} />
              )}
            </Field>
          )
        })}
        <Button onClick={() => onInsert(template, values)}>
          <Plus aria-hidden /> Insert Card
        </Button>
      </div>
    </>
  )
}

/** Ready cards: chosen, filled in and put on the slide. */
export function CardGallery({ onClose }: { onClose: () => void }) {
  const deck = useDeck()
  const panel = useRef<HTMLDivElement>(null)
  const [chosen, setChosen] = useState<CardTemplate>()
  const [hovered, setHovered] = useState<{ card: CardTemplate; rect: DOMRect }>()
  // The configurator comes from the right with 20 and the explorer from the left with -20, and
  // each leaves to its own side. With `mode="wait"` one is gone before the other comes, so the two
  // never share the height of the panel.
  const move = (x: number) => ({
    initial: { opacity: 0, x },
    animate: { opacity: 1, x: 0 },
    exit: { opacity: 0, x },
    transition: { duration: 0.15 },
    className: 'flex min-h-0 flex-1 flex-col',
  })
  // The large preview is drawn into `body`, where the panel can't cut it off. `panel.current` is
  // empty during the first render, but nothing can be hovered before that.
  return (
    <div ref={panel} className="flex min-h-0 flex-1 flex-col">
      <AnimatePresence mode="wait" initial={false}>
        {chosen ? (
          <motion.div key="configurator" {...move(20)}>
            <CardConfigurator
              template={chosen}
              onBack={() => setChosen(undefined)}
              onClose={onClose}
              onInsert={(card, values) => {
                // Back to the explorer after inserting, so that another card can follow without
                // opening the gallery again.
                insertCard(deck, applyCardFields(card, values))
                setChosen(undefined)
              }}
            />
          </motion.div>
        ) : (
          <motion.div key="explorer" {...move(-20)}>
            <CardExplorer
              onClose={onClose}
              onSelect={(card) => {
                // The tile may vanish from under the pointer without a leave event. The preview
                // would then be there again when people come back from the configurator.
                setHovered(undefined)
                if (card.fields?.length) setChosen(card)
                else insertCard(deck, card)
              }}
              onHover={(card, rect) => setHovered({ card, rect })}
              onLeave={() => setHovered(undefined)}
              hoveredId={hovered?.card.id}
            />
          </motion.div>
        )}
      </AnimatePresence>
      {createPortal(
        <AnimatePresence>
          {hovered && !chosen && panel.current && (
            <HoverPreview
              key={hovered.card.id}
              {...hovered}
              panel={panel.current.getBoundingClientRect()}
            />
          )}
        </AnimatePresence>,
        document.body,
      )}
    </div>
  )
}

const previewWidth = 400

/**
 * Shows the card enlarged to the left of the panel. It lets the pointer through, so it can't take
 * the hover from a tile and flicker.
 */
function HoverPreview({
  card,
  rect,
  panel,
}: {
  card: CardTemplate
  rect: DOMRect
  panel: DOMRect
}) {
  const { w, h } = cardBounds(card)
  const height = (h / w) * previewWidth
  const middle = rect.top + rect.height / 2 - height / 2
  // Centred on the tile, but at least 8 pixels from the edges of the window. In a window 800 high,
  // a card 300 high beside a tile at 700 that is 100 high would start at 600 and is moved up to
  // 492. If the card is higher than the window, the outer `max` wins and its top stays in view.
  const top = Math.max(8, Math.min(innerHeight - height - 8, middle))
  const away = { opacity: 0, x: 12, scale: 0.95 }
  // `right` counts from the right edge of the window: with 1400 pixels of width and a panel that
  // starts at 1100 it is 308, which leaves a gap of 8.
  return (
    <motion.div
      aria-hidden
      initial={away}
      animate={{ opacity: 1, x: 0, scale: 1 }}
      exit={away}
      transition={{ duration: 0.15, ease: 'easeOut' }}
      className="pointer-events-none fixed z-[9999] rounded-xl border bg-popover p-2 shadow-popover"
      style={{ top, right: innerWidth - panel.left + 8 }}
    >
      <CardPreview template={card} width={previewWidth} />
      <p className="mt-2 font-medium">{card.name}</p>
      <p className="text-muted-foreground text-xs">{card.description}</p>
    </motion.div>
  )
}
