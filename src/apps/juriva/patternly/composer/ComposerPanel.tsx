/*
 * Draws the side panel next to the text: a header with a select and a close button, and below it
 * the one panel that is chosen. A single table maps each key to a label and a component, and the
 * select, the key type and the list of keys are all derived from it. Which panel is shown is held
 * by the parent, so a pick or a close only calls back. The rest of the props go to the chosen
 * panel untouched.
 */
import { X } from 'lucide-react'
import type { CommentList } from '#core/talk/comments.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { TemplateSection } from '#lib/templates/sections.ts'
import type { VariableRegistry } from '#lib/templates/variable.ts'
import type { Template } from '../records/templates.ts'
import { ActivityPanel } from './panels/ActivityPanel.tsx'
import { ClausesPanel } from './panels/ClausesPanel.tsx'
import { CommentsPanel } from './panels/CommentsPanel.tsx'
import { FieldsPanel } from './panels/FieldsPanel.tsx'
import { LineagePanel } from './panels/LineagePanel.tsx'
import { PublishPanel } from './panels/PublishPanel.tsx'
import { ReviewPanel } from './panels/ReviewPanel.tsx'
import { TestsPanel } from './panels/TestsPanel.tsx'
import { TranslationsPanel } from './panels/TranslationsPanel.tsx'
import { VersionsPanel } from './panels/VersionsPanel.tsx'
import type { ComposerText } from './useComposer.ts'

/**
 * A new panel needs only an entry here. The order of the entries is the order in the select, and
 * the keys are also what the address may ask for, so renaming one changes which addresses open it.
 */
const panels = {
  clauses: { label: 'Clauses', Panel: ClausesPanel },
  fields: { label: 'Fields', Panel: FieldsPanel },
  comments: { label: 'Comments', Panel: CommentsPanel },
  versions: { label: 'Versions', Panel: VersionsPanel },
  review: { label: 'Review', Panel: ReviewPanel },
  publish: { label: 'Publish', Panel: PublishPanel },
  translations: { label: 'Translations', Panel: TranslationsPanel },
  tests: { label: 'Tests', Panel: TestsPanel },
  lineage: { label: 'Lineage', Panel: LineagePanel },
  activity: { label: 'Activity', Panel: ActivityPanel },
}

export type PanelKey = keyof typeof panels
/**
 * Object.keys is typed as plain strings; the cast holds because the table is a literal with just
 * these keys.
 */
export const panelKeys = Object.keys(panels) as PanelKey[]

/** What every panel beside the text can ask for. */
export interface PanelProps {
  template: Template
  /**
   * The same object that the editor works with, so a panel acts on the text as it is typed, not on
   * a copy of its own.
   */
  text: ComposerText
  registry: VariableRegistry
  comments: CommentList
  /** The section whose comments are shown. */
  aboutSection: string | undefined
  /**
   * Undefined stands for no particular section.
   */
  onAboutSection: (id: string | undefined) => void
  onAddSection: (section: TemplateSection) => void
  /** Opens another template. */
  onOpen: (templateId: string) => void
}

interface ComposerPanelProps extends PanelProps {
  shown: PanelKey
  /**
   * Undefined closes the panel.
   */
  onShow: (panel: PanelKey | undefined) => void
}

/** Beside the text: one thing at a time that belongs to it. */
export function ComposerPanel({ shown, onShow, ...props }: ComposerPanelProps) {
  // Each component in the table must accept PanelProps, since all get the same props. Another pick
  // is another component, so React unmounts the old panel and whatever it kept in its own state is
  // gone.
  const { Panel } = panels[shown]
  return (
    <aside
      aria-label={panels[shown].label}
      className="flex w-88 shrink-0 flex-col border-l bg-card max-lg:fixed max-lg:inset-y-0 max-lg:right-0 max-lg:z-30 max-lg:max-w-full max-lg:shadow-dialog"
    >
      <header className="flex shrink-0 items-center gap-1.5 border-b px-3 py-2">
        <Select
          aria-label="Panel"
          size="sm"
          className="flex-1"
          value={shown}
          onValueChange={onShow}
          options={panelKeys.map((value) => ({ value, label: panels[value].label }))}
        />
        <IconButton
          icon={X}
          size="icon-sm"
          label="Close the panel"
          onClick={() => onShow(undefined)}
        />
      </header>
      <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto p-3">
        <Panel {...props} />
      </div>
    </aside>
  )
}
