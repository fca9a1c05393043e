/*
 * Builds the menu of actions for one document, shared by the table rows and the cards. Opening,
 * renaming and comparing only change the place through open, while copying, status changes and
 * deletion go to the records. The status entries are derived from documentStatuses, so a status
 * added there shows up here too.
 */
import { Columns2, Copy, FileDown, FilePenLine, ListChecks, Pencil, Trash2 } from 'lucide-react'
import { loadRecordTexts } from '#apps/scrivana/public.ts'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { toast } from '#core/ui/toast.tsx'
import { paperLooks } from '../editor/paperLooks.ts'
import { documents, duplicateDocument, type LegalDocument } from '../records/documents.ts'
import { isSample } from '../records/sampled.ts'
import { documentStatuses } from './documentKinds.ts'

/**
 * Handles its own failures with a toast, so the command that runs it need not catch anything. The
 * message is shown only when a real Error was thrown.
 */
async function savePdf({ id }: LegalDocument) {
  try {
    const texts = await loadRecordTexts()
    await texts.saveText('juriva_documents', id, 'pdf', paperLooks)
  } catch (error) {
    toast.error('The document wasn’t exported', {
      description: error instanceof Error ? error.message : undefined,
    })
  }
}

/** What can be done with a document of the list. */
export const documentCommands = (
  document: LegalDocument,
  open: (place: string) => void,
): Command[] => {
  const { id, title, status } = document
  const remove = async () => {
    const agreed = await confirm({
      title: `Delete “${title}”?`,
      description: 'Its text, versions and comments are gone for good.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    // Nothing is removed unless the dialog was agreed to.
    if (agreed) await documents.remove(id)
  }
  // The document's id is part of each command id, which keeps the commands of different rows
  // apart.
  return [
    {
      id: `document.open.${id}`,
      label: 'Open in Editor',
      icon: FilePenLine,
      run: () => open(`editor/${id}`),
    },
    {
      id: `document.edit.${id}`,
      label: 'Rename or move',
      icon: Pencil,
      run: () => open(`editor/${id}/details`),
    },
    {
      id: `document.copy.${id}`,
      label: 'Duplicate',
      icon: Copy,
      run: () => duplicateDocument(document),
    },
    {
      id: `document.pdf.${id}`,
      label: 'Export PDF',
      icon: FileDown,
      available: !isSample(id),
      run: () => savePdf(document),
    },
    {
      id: `document.compare.${id}`,
      label: 'Compare',
      icon: Columns2,
      run: () => open(`doc-compare/${id}`),
    },
    ...Object.entries(documentStatuses)
      .filter(([value]) => value !== status)
      .map(([value, { label }]) => ({
        id: `document.${value}.${id}`,
        label: `Set ${label.toLowerCase()}`,
        icon: ListChecks,
        // The document's present status is filtered out: a draft is offered 'Set in review', 'Set
        // final' and 'Set filed'. Only the status field is sent.
        run: () => documents.update({ id, status: value }),
      })),
    {
      id: `document.delete.${id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      run: remove,
    },
  ]
}
