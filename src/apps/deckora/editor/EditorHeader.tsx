/*
 * Draws the bar above the deck: title, undo and redo, colleagues, panels, the menu and the button
 * to present. It reads the deck from the context and keeps no state of what is open; that comes in
 * as props, and each press is reported back to the editor. The menu is a list of commands built
 * anew on each render, from whether there are slides and notes and whether the reader may edit.
 */
import {
  ChevronLeft,
  FileDown,
  FileImage,
  FileText,
  FileUp,
  History,
  Keyboard,
  LayoutGrid,
  Link2,
  MessageSquare,
  Palette,
  Play,
  Redo2,
  Replace,
  Save,
  SlidersHorizontal,
  Sparkles,
  Undo2,
  WandSparkles,
} from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import type { Present } from '#core/talk/presence.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Command, offeredCommands, runCommand } from '#core/ui/commands.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { exportDeck } from '../files/exportDeck.ts'
import type { SidePanel } from './DeckEditor.tsx'
import { useDeck } from './deckControl.ts'
import type { DialogId } from './EditorDialogs.tsx'

/**
 * The editor owns these values. The header shows them and calls back, so a button looks pressed
 * only after the editor has changed its state.
 */
interface EditorHeaderProps {
  people: readonly Present<{ slideIndex?: number }>[]
  side: SidePanel
  onSide: (side: SidePanel) => void
  onDialog: (dialog: DialogId) => void
  onPresent: () => void
  isGrid: boolean
  onGrid: () => void
  openComments: number
  onJumpToSlide: (index: number) => void
}

/**
 * Looks the command up at the moment of the press, as what is offered changes with the work. If
 * there is nothing to undo or redo under that id, the press does nothing.
 */
const runOffered = (id: string) => {
  const command = offeredCommands().find((each) => each.id === id)
  if (command) void runCommand(command)
}

/** What the deck is called, who is here, and where it goes from here. */
export function EditorHeader(props: EditorHeaderProps) {
  const { people, side, onSide, onDialog, onPresent, isGrid, onGrid, openComments } = props
  const { open } = useFrame()
  const deck = useDeck()
  const { deck: row, canEdit, changeDeck, slides } = deck.lists()
  // Without slides there is nothing to export or present.
  const some = slides.length > 0
  // Makes a menu entry that exports the deck as the given kind. The id differs from the kind only
  // in its role: it names the command, while the kind tells exportDeck what to write.
  const file = (
    id: string,
    label: string,
    icon: Command['icon'],
    kind: Parameters<typeof exportDeck>[1],
  ) => ({
    id: `deck.export.${id}`,
    label,
    icon,
    available: some,
    run: () => exportDeck(deck, kind),
  })
  // Makes a menu entry that opens a dialog. The dialog's id doubles as the end of the command's
  // id, so 'find' becomes 'deck.dialog.find'.
  const show = (dialog: NonNullable<DialogId>, label: string, icon: Command['icon']): Command => ({
    id: `deck.dialog.${dialog}`,
    label,
    icon,
    run: () => onDialog(dialog),
  })
  // The order here is the order handed to the menu. The download without notes is listed only if
  // some slide has notes beyond blanks, as it would otherwise equal the first one. What changes
  // the deck or makes a template of it is left out for readers.
  const commands: Command[] = [
    file('pptx', 'Download as PowerPoint', FileDown, 'pptx'),
    ...(slides.some(({ notes }) => notes.trim())
      ? [file('bare', 'Download without notes', FileDown, 'bare')]
      : []),
    file('pdf', 'Download as PDF', FileText, 'pdf'),
    file('png', 'Download as pictures', FileImage, 'png'),
    ...(canEdit
      ? [
          show('import', 'Add slides from a file…', FileUp),
          show('theme', 'Theme…', Palette),
          show('redesign', 'Redesign…', WandSparkles),
          show('wizard', 'Write slides with AI…', Sparkles),
          show('template', 'Save as template…', Save),
        ]
      : []),
    show('versions', 'Versions…', History),
    show('find', 'Find & Replace…', Replace),
    show('shortcuts', 'Keyboard Shortcuts…', Keyboard),
  ]
  // Makes the button of a side panel. Whether a press opens or closes is decided by the editor,
  // which gets the same id in both cases.
  const panel = (id: NonNullable<SidePanel>, icon: Command['icon'], label: string) => (
    <IconButton
      icon={icon as typeof MessageSquare}
      label={label}
      aria-pressed={side === id}
      className={cn(side === id && 'bg-primary-tint text-primary')}
      onClick={() => onSide(id)}
    />
  )
  return (
    <header className="flex h-12 shrink-0 items-center gap-0.5 border-b px-1.5 sm:gap-1.5 sm:px-3">
      <IconButton
        icon={ChevronLeft}
        label="All presentations"
        size="icon-sm"
        onClick={() => open('decks')}
      />
      <DeckTitle
        title={row.title}
        onChange={
          canEdit ? (title) => title.trim() && changeDeck({ title: title.trim() }) : undefined
        }
      />
      {canEdit && (
        <span className="flex max-md:hidden">
          <IconButton icon={Undo2} label="Undo" size="icon-sm" onClick={() => runOffered('undo')} />
          <IconButton icon={Redo2} label="Redo" size="icon-sm" onClick={() => runOffered('redo')} />
        </span>
      )}
      <span className="flex-1" />
      <PresenceAvatars people={people} onJumpToSlide={props.onJumpToSlide} />
      <IconButton
        icon={LayoutGrid}
        label="All slides (G)"
        aria-pressed={isGrid}
        className={cn('max-sm:hidden', isGrid && 'bg-primary-tint text-primary')}
        onClick={onGrid}
      />
      <span className="relative">
        {panel('comments', MessageSquare, 'Comments')}
        {openComments > 0 && (
          <span className="pointer-events-none absolute top-0 right-0 grid h-4 min-w-4 place-items-center rounded-full bg-primary-fill px-1 text-2xs text-white tabular-nums">
            {openComments}
          </span>
        )}
      </span>
      {canEdit && panel('properties', SlidersHorizontal, 'Properties')}
      <CommandMenu commands={commands} label="More" />
      {canEdit && (
        <Button variant="outline" size="sm" onClick={() => onDialog('share')}>
          <Link2 aria-hidden /> <span className="max-md:sr-only">Share</span>
        </Button>
      )}
      <Button size="sm" onClick={onPresent} disabled={!some}>
        <Play aria-hidden /> <span className="max-md:sr-only">Present</span>
      </Button>
    </header>
  )
}

/**
 * An input for editors and a plain heading for readers, told apart by whether onChange is given.
 * The header trims what comes back, and a title of nothing but blanks changes nothing.
 */
function DeckTitle({ title, onChange }: { title: string; onChange?: (title: string) => void }) {
  // Called before the return for readers, since hooks must run in the same order on each render.
  const draft = useDraft(title, (text) => onChange?.(text))
  if (!onChange) return <h1 className="truncate font-semibold">{title}</h1>
  return (
    <input
      aria-label="Title of the presentation"
      maxLength={300}
      {...draft}
      onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
      className="field-sizing-content min-w-20 max-w-[40%] truncate rounded-md bg-transparent px-1.5 py-1 font-semibold outline-none hover:bg-accent focus:bg-accent"
    />
  )
}

/**
 * With six others, four get a circle and the last one reads +2.
 */
const mostAvatars = 4

/** The others who have the deck open, each on their slide. */
function PresenceAvatars({
  people,
  onJumpToSlide,
}: Pick<EditorHeaderProps, 'people' | 'onJumpToSlide'>) {
  // The reader comes last.
  const others = people.slice(0, -1)
  // Also the case when the list is still empty, as cutting the last entry from nothing leaves
  // nothing.
  if (!others.length) return null
  const circle =
    '-ml-1.5 grid size-7 place-items-center rounded-full text-xs ring-2 ring-background first:ml-0'
  // Slides count from 0 inside and from 1 for people, so index 2 reads "Slide 3"; an entry without
  // an index counts as the first slide. The initial is taken by spreading the name, which keeps an
  // emoji whole where a plain index would halve it. An empty name leaves the circle blank.
  return (
    <span className="flex items-center">
      {others.slice(0, mostAvatars).map(({ userId, displayName, color, slideIndex = 0 }) => (
        <Tooltip key={userId} content={`${displayName} — Slide ${slideIndex + 1}`}>
          <button
            type="button"
            aria-label={`${displayName}, slide ${slideIndex + 1}`}
            onClick={() => onJumpToSlide(slideIndex)}
            className={`${circle} text-white`}
            style={{ background: color }}
          >
            {[...displayName][0]?.toUpperCase()}
          </button>
        </Tooltip>
      ))}
      {others.length > mostAvatars && (
        <span className={`${circle} bg-muted text-muted-foreground`}>
          +{others.length - mostAvatars}
        </span>
      )}
    </span>
  )
}
