/*
 * Draws a floating toolbar near the selected elements and turns its presses into changes of the
 * board. On each render the stage's view, the selection and the live drag state decide whether the
 * bar appears at all, then where it stands, and lastly which controls suit the selected types.
 * Style values take two paths: a colour preview goes to the stage's live layer alone, while a
 * final value goes through changeStyle and then clears that layer. The arranging and deleting
 * buttons run board commands, and Properties only reports to the parent.
 */
import {
  Bold,
  BringToFront,
  Ellipsis,
  ImagePlus,
  Italic,
  SendToBack,
  SlidersHorizontal,
  Underline,
} from 'lucide-react'
import { useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import { useValue } from '#core/stage/value.ts'
import { CommandItem } from '#core/ui/CommandControls.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator, Submenu } from '#core/ui/Menu.tsx'
import { Separator } from '#core/ui/Separator.tsx'
import type { Box } from '#lib/shapes/box.ts'
import { useBoard } from '../board/boardContext.ts'
import { bringToFront, changeStyle, quickCommands, sendToBack } from '../board/selectionCommands.ts'
import { InlineColorSwatch } from '../colorPicker/ColorField.tsx'
import { kinds, widgetTypes } from '../elements/kinds.ts'
import { lookOf } from '../elements/look.ts'
import { alignToolbarEnd } from './AlignToolbar.tsx'
import { alignItems, layoutItems } from './arrangeItems.ts'
import { EllipseImageButton } from './ImageAdjustPanel.tsx'
import { FontSizeMenu, TextAlignMenu, ToolbarToggle } from './textControls.tsx'

/**
 * These types also count as having no fill, since hasNoFill builds on this list.
 */
const isLine = (type: string) => ['line', 'arrow', 'pen'].includes(type)
/**
 * The fill swatch is hidden only when every selected type passes this test, so an image together
 * with an ellipse still shows it.
 */
const hasNoFill = (type: string) => isLine(type) || ['image', 'embed', 'sticker'].includes(type)

interface SelectionBarProps {
  /**
   * In board coordinates; the zoom and the view's offset are applied below.
   */
  box: Box
  onOpenProperties: () => void
}

/** What is done most to a selection, above it. */
export function SelectionBar({ box, onOpenProperties }: SelectionBarProps) {
  const board = useBoard()
  const { view, live, marquee } = board.stage
  // The view's x and y are an offset on the screen: a board point p lands at p * zoom + offset.
  // With zoom 2 and x 100, board x 50 is at 200.
  const { x: left, y: top, zoom } = useValue(view)
  const ink = useValue(board.ink)
  // The snapshot is a boolean, so this subscription renders the bar when a drag starts or ends,
  // and not for each move in between.
  const isDragged = useSyncExternalStore(live.subscribe, () => live.dragged().ids.size > 0)
  const isPulled = useSyncExternalStore(marquee.subscribe, () => marquee.get() !== undefined)
  const bar = useRef<HTMLDivElement>(null)
  // A first guess, used until the bar has been measured.
  const [width, setWidth] = useState(440)
  // Has no dependency list because the width changes with the controls that are shown. Setting an
  // equal width ends the cycle, and a layout effect corrects the position before the browser
  // paints.
  useLayoutEffect(() => {
    // The ref is null whenever nothing was drawn, and the last measured width then stays.
    if (bar.current) setWidth(bar.current.offsetWidth)
  })
  const selection = board.stage.selection()
  // The first element speaks for the whole selection: swatches and text controls show its values,
  // while a preview goes to all selected elements.
  const [first] = selection
  // Stands below the hooks, since React needs the same hooks in the same order on every render.
  if (!first || isDragged || isPulled || ink || !board.lists().canEdit) return null
  const look = lookOf(first)
  const isMany = selection.length > 1
  // One written element that isn't a widget is enough to bring in the text controls.
  const isText = selection.some(({ type }) => kinds.get(type)?.isWritten && !widgetTypes.has(type))
  // True only when all are locked; a single unlocked element keeps the style controls in the bar.
  const isLocked = selection.every(({ is_locked }) => is_locked)
  // Taken by position, so a new order in what quickCommands returns would put the wrong command on
  // each button.
  const [duplicate, lock, group, ungroup, remove] = quickCommands(board)
  const ids = selection.map(({ id }) => id)
  // Each element's own style is spread first, so the patch replaces one key and keeps the others,
  // which may differ from element to element.
  const preview = (key: string) => (value: unknown) =>
    board.stage.live.patch(
      new Map(selection.map(({ id, style }) => [id, { style: { ...style, [key]: value } }])),
    )
  // Clearing comes second: done first, it would take the preview away before the change has been
  // made.
  const set = (key: string) => (value: unknown) => {
    changeStyle(board, { [key]: value })
    board.stage.live.clear()
  }
  const size = view.size.get()
  // The top and bottom edges of the selection on the screen. With y 100, height 50, zoom 2 and an
  // offset of 20 they are 220 and 320.
  const [upper, lower] = [box.y * zoom + top, (box.y + box.height) * zoom + top]
  const middle = (box.x + box.width / 2) * zoom + left
  // Above it, or below where there is no room; what fills the view has it over the tools.
  const isBelow = upper < (isMany ? alignToolbarEnd + 110 : 130)
  // This is the bar's centre, because the style below shifts it back by half its size. For one
  // element in a view 800 high, a top edge at 400 gives 318, while edges at 50 and 200 give 248.
  // The outer limit keeps the bar in view when the selection reaches past the bottom.
  const y = Math.min(isBelow ? lower + 48 : upper - 82, size.height - 88)
  // A selection wholly above or below the view gets no bar.
  if (upper > size.height || lower < 0) return null
  // Within the canvas, and beside the rail at its right.
  const room = size.width - 60
  // Also a centre. With a bar 440 wide in a view of 1000 it stays between 228 and 712. The left
  // limit is applied last, so it wins where the bar is wider than the room.
  const x = Math.max(width / 2 + 8, Math.min(room - width / 2 - 8, middle))
  return (
    <div
      ref={bar}
      role="toolbar"
      aria-label="Selection"
      data-slatewell-quick-actions
      data-stage-own
      className="quick-actions pointer-events-auto absolute z-20 flex w-max flex-wrap items-center justify-center gap-0.5 rounded-xl border bg-popover p-1 shadow-popover"
      style={{
        left: (x - left) / zoom,
        top: (y - top) / zoom,
        translate: '-50% -50%',
        // On a phone it takes a second line.
        maxWidth: room - 12,
        scale: 'calc(var(--px) / 1px)',
      }}
    >
      {!isLocked && (
        <>
          {!selection.every(({ type }) => hasNoFill(type)) && (
            <span className="grid size-7 place-items-center">
              <InlineColorSwatch
                ariaLabel="Fill"
                value={typeof first.style.fill === 'string' ? first.style.fill : undefined}
                defaultColor={look.fill === 'transparent' ? '#ffffff' : look.fill}
                canBeNone
                onPreview={preview('fill')}
                onChange={set('fill')}
              />
            </span>
          )}
          <span className="grid size-7 place-items-center">
            <InlineColorSwatch
              shape="circle"
              ariaLabel="Outline"
              value={typeof first.style.stroke === 'string' ? first.style.stroke : undefined}
              defaultColor={look.stroke}
              canBeNone
              onPreview={preview('stroke')}
              onChange={set('stroke')}
            />
          </span>
          {isText && (
            <>
              <FontSizeMenu currentSize={look.fontSize} onChange={set('fontSize')} />
              <ToolbarToggle
                active={look.isBold}
                label="Bold"
                icon={Bold}
                onClick={() => set('bold')(!look.isBold)}
              />
              <ToolbarToggle
                active={look.isItalic}
                label="Italic"
                icon={Italic}
                onClick={() => set('italic')(!look.isItalic)}
              />
              <ToolbarToggle
                active={look.isUnderlined}
                label="Underline"
                icon={Underline}
                onClick={() => set('underline')(!look.isUnderlined)}
              />
              <TextAlignMenu currentAlign={look.textAlign} onChange={set('textAlign')} />
            </>
          )}
          <Separator orientation="vertical" className="mx-1 h-5" />
        </>
      )}
      {!isMany && !isLocked && first.type === 'ellipse' && (
        <>
          <EllipseImageButton element={first}>
            {(choose) => (
              <IconButton
                icon={ImagePlus}
                label={first.content.imageUrl ? 'Change' : 'Add Image'}
                size="icon-sm"
                side="top"
                onClick={choose}
              />
            )}
          </EllipseImageButton>
          <Separator orientation="vertical" className="mx-1 h-5" />
        </>
      )}
      {[duplicate!, lock!].map(({ id, label, icon, run }) => (
        <IconButton
          key={id}
          icon={icon as typeof Bold}
          label={label}
          size="icon-sm"
          side="top"
          onClick={() => void run()}
        />
      ))}
      <IconButton
        icon={BringToFront}
        label="Bring to Front"
        size="icon-sm"
        side="top"
        onClick={() => bringToFront(board)}
      />
      <IconButton
        icon={SendToBack}
        label="Send to Back"
        size="icon-sm"
        side="top"
        onClick={() => sendToBack(board)}
      />
      <IconButton
        icon={SlidersHorizontal}
        label="Properties"
        size="icon-sm"
        side="top"
        onClick={onOpenProperties}
      />
      {isMany && (
        <DropdownMenu
          trigger={<IconButton icon={Ellipsis} label="Arrange" size="icon-sm" side="top" />}
        >
          <Submenu label="Align">
            {alignItems.map(({ id, label, icon, run }) => (
              <MenuItem
                key={id}
                icon={icon}
                disabled={id.startsWith('distribute') && ids.length < 3}
                onClick={() => run(board)}
              >
                {label}
              </MenuItem>
            ))}
          </Submenu>
          <Submenu label="Arrange">
            {layoutItems.map(({ id, label, icon, run }) => (
              <MenuItem key={id} icon={icon} onClick={() => run(board)}>
                {label}
              </MenuItem>
            ))}
          </Submenu>
          <MenuSeparator />
          <CommandItem command={group!} />
          <CommandItem command={ungroup!} />
        </DropdownMenu>
      )}
      <Separator orientation="vertical" className="mx-1 h-5" />
      <IconButton
        icon={remove!.icon as typeof Bold}
        label="Delete"
        size="icon-sm"
        side="top"
        disabled={remove!.available === false}
        className="text-destructive"
        onClick={() => void remove!.run()}
      />
    </div>
  )
}
