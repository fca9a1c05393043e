/*
 * Offers ready-made diagrams by category in a popover and puts the one that is clicked on the
 * current slide as a group. The small pictures and the inserted elements both come from the
 * template resolved against the deck's theme, so the choice looks like the result.
 * `insertSmartArt` needs only the deck control and a template and does not depend on the popover.
 */
import { Network } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { readNumber, readText } from '#lib/read.ts'
import { boundsOf } from '#lib/shapes/box.ts'
import { placed, slideHeight, slideWidth } from '../model/slide.ts'
import { resolveThemeTokens, smartArtItemsFromTemplate } from '../model/smartArt.ts'
import {
  type SmartArtTemplate,
  smartArtKindOf,
  smartArtTemplates,
} from '../model/smartArtTemplates.ts'
import type { DeckTheme } from '../model/theme.ts'
import { type DeckControl, useDeck } from './deckControl.ts'

interface SmartArtThumbnailProps {
  template: SmartArtTemplate
  theme: DeckTheme
  width?: number
  height?: number
}

/** The shapes of a diagram in small. */
export function SmartArtThumbnail(props: SmartArtThumbnailProps) {
  // The view box has the template's own size, so the shapes keep their coordinates and the SVG
  // scales them: a template of 800 by 600 is drawn at a tenth in the default 80 by 60. Elements
  // other than shapes are left out of the picture.
  const { template, theme, width: wide = 80, height: high = 60 } = props
  return (
    <svg
      aria-hidden
      viewBox={`0 0 ${template.width} ${template.height}`}
      width={wide}
      height={high}
      className="overflow-visible"
    >
      {resolveThemeTokens(template, theme)
        .filter(({ type }) => type === 'shape')
        .map(({ x, y, width, height, content, style }, i) => {
          // A style without a readable fill or opacity falls back to blue and fully opaque.
          const look = {
            fill: readText(style.fill, '#3B82F6'),
            opacity: readNumber(style.opacity, 1),
          }
          const [right, bottom, middle] = [x + width, y + height, y + height / 2]
          // Depth of a chevron's point and of the cut in its back: at a width of 100 the point
          // begins at 70 and the cut reaches in to 30.
          const notch = 0.3 * width
          const key = `${i}`
          switch (content.shapeType) {
            case 'circle':
              return (
                <circle
                  key={key}
                  cx={x + width / 2}
                  cy={middle}
                  r={Math.min(width, height) / 2}
                  {...look}
                />
              )
            case 'triangle':
              return (
                <polygon
                  key={key}
                  points={`${x + width / 2},${y} ${right},${bottom} ${x},${bottom}`}
                  {...look}
                />
              )
            case 'chevron':
              return (
                <polygon
                  key={key}
                  points={`${x},${y} ${right - notch},${y} ${right},${middle} ${right - notch},${bottom} ${x},${bottom} ${x + notch},${middle}`}
                  {...look}
                />
              )
            default: {
              // At most half the height: a radius of 999 on a shape 40 high becomes 20 and gives
              // round ends. Shape types without a case of their own are drawn as such rectangles
              // too.
              const radius = Math.min(readNumber(style.borderRadius, 0), height / 2)
              return (
                <rect key={key} {...{ x, y, width, height }} rx={radius} ry={radius} {...look} />
              )
            }
          }
        })}
    </svg>
  )
}

/** Puts a diagram into the middle of the slide; those that can have data go on from it. */
export function insertSmartArt(deck: DeckControl, template: SmartArtTemplate): void {
  const { slide, theme } = deck.lists()
  const elements = placed(resolveThemeTokens(template, theme))
  // Measured on the elements and not taken from the template's stated size, so that empty margins
  // do not shift the diagram off the middle. Without a slide or without bounds nothing is added.
  const bounds = boundsOf(elements)
  if (!slide || !bounds) return
  const { x, y, width, height } = bounds
  // Undefined for a template that has no kind; the spread below then adds no `dataSource`, and the
  // group holds only its children.
  const type = smartArtKindOf[template.id]
  // The space left over is halved for the group's place, and the children are moved to count from
  // the group's corner: with bounds starting at x 50, a child at 70 gets 20. Without that shift
  // the offset would count twice.
  deck.add([
    {
      type: 'group',
      x: (slideWidth - width) / 2,
      y: (slideHeight - height) / 2,
      width,
      height,
      rotation: 0,
      locked: false,
      content: {
        children: elements.map((element) => ({ ...element, x: element.x - x, y: element.y - y })),
        smartArtTemplateId: template.id,
        ...(type && { dataSource: { type, items: smartArtItemsFromTemplate(template) } }),
      },
      style: {},
    },
  ])
}

export function SmartArtPicker() {
  const deck = useDeck()
  const { theme } = deck.lists()
  const [isOpen, setOpen] = useState(false)
  // Categories come in the order in which they first appear among the templates, and templates
  // keep their order within each.
  const groups = Map.groupBy(smartArtTemplates, ({ category }) => category)
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      className="w-80"
      trigger={
        <Button variant="ghost" size="sm" title="Smart art">
          <Network aria-hidden /> <span className="max-xl:sr-only">Smart art</span>
        </Button>
      }
    >
      <div className="max-h-96 overflow-y-auto">
        {[...groups].map(([category, templates]) => (
          <section key={category} className="mb-3">
            <h3 className="mb-1 text-muted-foreground text-xs">{category}</h3>
            <div className="grid grid-cols-3 gap-1.5">
              {templates.map((template) => (
                <button
                  key={template.id}
                  type="button"
                  className="flex flex-col items-center gap-1.5 rounded-md border p-2 text-xs hover:bg-accent"
                  onClick={() => {
                    setOpen(false)
                    insertSmartArt(deck, template)
                  }}
                >
                  <SmartArtThumbnail template={template} theme={theme} />
                  {template.name}
                </button>
              ))}
            </div>
          </section>
        ))}
      </div>
    </Popover>
  )
}
