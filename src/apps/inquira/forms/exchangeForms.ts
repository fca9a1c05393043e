/*
 * Writes a form into a JSON file and makes a new form of such a file. Saving gathers the form's
 * own fields, its languages and its media, and asks first if something stays behind. Reading goes
 * the other way: media are stored for the reader, the form is created, and its languages follow
 * under the new id. Both sides must agree on the keys `form`, `languages` and `media`.
 */
import { queryClient } from '#core/data/queries.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { toast } from '#core/ui/toast.tsx'
import { collectTranslatableStrings } from '#lib/forms/collectStrings.ts'
import { readQuestions, readSettings } from '#lib/forms/form.ts'
import { readObject } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { allStored, type Form, type FormChange } from '../records/forms.ts'
import {
  bringLanguages,
  formTexts,
  originalsOf,
  type WrittenLanguage,
} from '../records/translations.ts'
import { heldMedia, mostHeldMB, withBroughtMedia } from './fileMedia.ts'
import { formFileName, importedForm, readFormExport, readLanguages } from './formFile.ts'

/**
 * Everything that makes a form, in a file that can be read back here or anywhere else: its languages and pictures, too. What
 * stays behind is named before.
 */
export async function downloadFormExport({
  id,
  responseCount = 0,
  ...form
}: Form & { responseCount?: number }): Promise<void> {
  // Only these fields travel. Status, slug, dates and ids belong to the form here and stay out of
  // the file.
  const { title, description, questions, theme, settings, logic_rules, tags, language } = form
  const own = { title, description, questions, theme, settings, logic_rules, tags, language }
  const { languages, translations } = await queryClient.fetchQuery(formTexts(id))
  const { media, leftOut } = await heldMedia(own)
  const staying = [
    responseCount > 0 && 'answers, versions and comments',
    leftOut > 0 &&
      `${plural(leftOut, 'film or recording', 'films or recordings')} of more than ${mostHeldMB} MB`,
  ].filter(Boolean)
  // Asks only when there is something to name. Without answers and with no media over the limit,
  // the file is saved at once.
  const isSure =
    staying.length === 0 ||
    (await confirm({
      title: 'Save the form as a file?',
      description: `Questions, look, rules, languages and pictures are in it, and “Read a form from a file” brings them back. It leaves out ${staying.join(', and ')}.`,
      confirmLabel: 'Save the file',
    }))
  if (!isSure) return
  const file = {
    version: 1,
    form: own,
    languages: languages.map(
      ({ language_code: code, is_active: isActive }): WrittenLanguage => ({
        code,
        isActive,
        texts: translations[code] ?? {},
      }),
    ),
    media,
  }
  saveTextFile(formFileName(title), JSON.stringify(file, null, 2), 'application/json')
}

interface Place {
  workspaceId: string
  userId: string
  createForm: (given: FormChange) => string
}

/** Makes a new form of a file, and gives its id. */
export async function takeFormFile(file: File, { workspaceId, userId, createForm }: Place) {
  const read = await readFormExport(file)
  // Media come first: their new paths are written into the form before it is created, so it never
  // points to those of the file.
  const form = importedForm(await withBroughtMedia(read.form, readObject(read.media), userId))
  const id = createForm(form)
  const spoken = readLanguages(read.languages, form.language ?? 'en')
  if (spoken.length > 0) {
    // The id was there before the form was surely stored. The translations belong to that id, so
    // what is pending is waited for first.
    await allStored(userId, workspaceId)
    const { questions, title = '', description, language } = form
    const strings = collectTranslatableStrings(
      readQuestions(questions),
      title,
      description,
      language,
    )
    await bringLanguages(id, spoken, originalsOf(strings))
  }
  // Looks into the file's own settings and not into the new form's, because the notice is about
  // what was left behind.
  if (readSettings(read.form.settings).submissionAlertRecipients) {
    toast.message('Nobody is told of its answers yet', {
      description:
        'Whom the file names for that isn’t taken over. Add them in the form’s settings.',
    })
  }
  return id
}
