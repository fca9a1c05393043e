/*
 * Builds the commands that act on a whole file, as plain objects holding a label, an icon and what
 * to run. Saving and the layout trial share one helper, which turns a failed export into a toast.
 * The others hand the translation's id to the machine or the memory, pass repeated segments to the
 * editor, or call back to the owner of the screen.
 */
import { ChartNoAxesColumn, Database, FileCheck2, Languages, Repeat, Sparkles } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { toast } from '#core/ui/toast.tsx'
import { type ExportedFile, saveTranslatedFile } from '../exchange/exports.ts'
import { fillKnown } from '../memory/fillKnown.ts'
import { propagations } from '../parts/repetitions.ts'
import { startMachine } from '../records/machineRuns.ts'
import type { Segment } from '../records/segments.ts'
import { pseudoTranslate } from './pseudoTranslate.ts'
import type { Editor } from './useEditor.ts'

/**
 * Catches the failure itself, so the promise that a command returns from `run` doesn't reject.
 */
async function save(exported: ExportedFile, textOf?: (segment: Segment) => string) {
  try {
    await saveTranslatedFile(exported, textOf)
  } catch (error) {
    toast.error('The translated file could not be made', { description: (error as Error).message })
  }
}

export const saveCommand = (exported: ExportedFile, isRead: boolean): Command => ({
  id: 'versalo.save',
  label: 'Translated file',
  icon: FileCheck2,
  shortcut: '⌃⇧S',
  available: isRead,
  run: () => save(exported),
})

interface FileCommandsOptions {
  exported: ExportedFile
  editor: Editor
  canEdit: boolean
  /** A model is set up, and not busy with this file. */
  canAskModel: boolean
  onAnalyse: () => void
}

/** What can be done to a whole file. */
export function fileCommands(options: FileCommandsOptions): Command[] {
  const { exported, editor, canEdit, canAskModel, onAnalyse } = options
  const { translation, segments } = exported
  // With `untranslated` at 0, or without the right to edit, all three filling commands are
  // unavailable.
  const isOpen = canEdit && translation.untranslated > 0
  return [
    {
      id: 'versalo.machine',
      label: 'Translate the rest by machine',
      icon: Sparkles,
      available: isOpen && canAskModel,
      run: () => startMachine(translation.id),
    },
    {
      id: 'versalo.fill',
      label: 'Fill from the memory',
      icon: Database,
      available: isOpen,
      run: () => fillKnown(translation.id),
    },
    {
      id: 'versalo.propagate',
      label: 'Fill repetitions',
      icon: Repeat,
      available: isOpen,
      run() {
        // Worked out when the command runs, but from the `segments` captured when the list was
        // built.
        const repeated = propagations(segments)
        if (repeated.length) editor.propagate(repeated)
        else toast.info('No repetition is left to fill')
      },
    },
    { id: 'versalo.analysis', label: 'Analysis', icon: ChartNoAxesColumn, run: onAnalyse },
    {
      id: 'versalo.pseudo',
      label: 'Try the layout with longer texts',
      icon: Languages,
      // The texts come from `source_text`, so existing translations don't show, and no segment is
      // changed.
      run: () => save(exported, ({ source_text }) => pseudoTranslate(source_text)),
    },
  ]
}
