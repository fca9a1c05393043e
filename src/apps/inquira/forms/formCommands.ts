/*
 * Builds the commands that can be run on a form, for the list and for wherever else it is shown.
 * Each is a plain object whose `available` is worked out from the form's status and the person's
 * rights at that moment, so the commands have to be built anew when either changes. Steps that
 * shut visitors out ask before they act, and a “no” leaves the form as it is.
 */
import { ArchiveX, CircleStop, Copy, FileDown, Link2, Rocket } from 'lucide-react'
import { publicLink } from '#core/data/pageSettings.ts'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { readQuestions } from '#lib/forms/form.ts'
import { readRules, whyIdle } from '#lib/forms/logic.ts'
import { plural } from '#lib/text.ts'
import {
  closeForm,
  copyOf,
  type Form,
  type FormChange,
  publishForm,
  trashForm,
} from '../records/forms.ts'
import { downloadFormExport } from './exchangeForms.ts'

export const formLink = ({ slug }: Pick<Form, 'slug'>): string => publicLink(`/form/${slug}`)

/** Whether visitors see something else than what stands in the builder. */
const isAhead = ({ updated_at, published_at }: Form) =>
  !published_at || Date.parse(updated_at) > Date.parse(published_at)

/**
 * The label follows the status, and a draft falls through to “Publish”. Drafts and closed forms
 * can be published by anyone who may edit; a published one only when it was changed since, say
 * published at 12:00 and updated at 12:05.
 */
export const publishCommand = (form: Form, mayEdit: boolean, userId = ''): Command => ({
  id: 'form.publish',
  label: { published: 'Publish changes', closed: 'Open again' }[form.status] ?? 'Publish',
  icon: Rocket,
  available: mayEdit && (form.status !== 'published' || isAhead(form)),
  run: async () => {
    const questions = readQuestions(form.questions)
    // Keeps the rules for which `whyIdle` gives a reason. With none left it publishes without
    // asking; with one or more, the person decides.
    const idle = readRules(form.logic_rules).filter((rule) => whyIdle(rule, questions))
    const isSure =
      idle.length === 0 ||
      (await confirm({
        title: `Publish, though ${plural(idle.length, 'rule')} of its logic can’t work?`,
        description:
          'A question that they go by was deleted, or stands behind the one that they lead to. Visitors are asked what these rules would pass over.',
        confirmLabel: 'Publish',
      }))
    if (isSure) await publishForm(form, userId)
  },
})

interface Means {
  rights: { isOwn: boolean; mayEdit: boolean; mayMake: boolean }
  createForm: (given: FormChange) => string
  onCopied: (id: string) => void
  /**
   * For a place that shows this one form and has to leave it once it is in the trash. A list can
   * do without it.
   */
  onGone?: () => void
}

/** What can be done to a form, wherever it is listed. Only its author puts it into the trash. */
export function formCommands(
  form: Form,
  { rights, createForm, onCopied, onGone }: Means,
): Command[] {
  return [
    {
      id: 'form.link',
      label: 'Copy link',
      icon: Link2,
      available: form.status === 'published',
      run: () => copyText(formLink(form), 'Link copied'),
    },
    {
      id: 'form.duplicate',
      label: 'Duplicate',
      icon: Copy,
      available: rights.mayMake,
      // The copy gets its id at once, and the caller decides where to go with it.
      run: () => onCopied(createForm(copyOf(form))),
    },
    {
      id: 'form.export',
      label: 'Save as a file',
      icon: FileDown,
      // A form from the list also carries its `responseCount`, though the type `Form` doesn't say
      // so here. The export reads it, and asks first if there are answers that the file leaves
      // out.
      run: () => downloadFormExport(form),
    },
    {
      id: 'form.close',
      label: 'Stop taking answers',
      icon: CircleStop,
      available: rights.mayEdit && form.status === 'published',
      run: async () => {
        const isSure = await confirm({
          title: `Close “${form.title}”?`,
          description:
            'Nobody can answer it any more, also who has begun. You can publish it again.',
          confirmLabel: 'Close the form',
        })
        if (isSure) await closeForm(form.id)
      },
    },
    {
      id: 'form.trash',
      label: 'Move to trash',
      icon: ArchiveX,
      destructive: true,
      available: rights.isOwn,
      // Only a published form needs a question, as visitors may be answering it. A draft or a
      // closed one goes straight into the trash.
      run: async () => {
        const isOpen = form.status === 'published'
        const isSure =
          !isOpen ||
          (await confirm({
            title: `Move “${form.title}” to the trash?`,
            description: 'It is published. From now on nobody can answer it.',
            confirmLabel: 'Move to trash',
            destructive: true,
          }))
        if (!isSure) return
        await trashForm(form.id)
        // Runs after the form is in the trash. If that fails, the line isn't reached and the
        // caller stays where it is.
        onGone?.()
      },
    },
  ]
}
