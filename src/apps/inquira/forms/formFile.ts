import { saveTextFile } from '#core/files/saveTextFile.ts'
import { type FormQuestion, readContent, readQuestions } from '#lib/forms/form.ts'
import { cleanTheme, ownMediaPath, withOwnPictures } from '#lib/forms/theme.ts'
import { isObject, type JsonObject, readList, readText } from '#lib/read.ts'
import { videoEmbedUrl } from '#lib/richText/videoEmbedUrl.ts'
import type { Form, FormChange } from '../records/forms.ts'

/** "Customer Survey: Q3 2024!" is "Customer-Survey-Q3-2024.json". */
export function formFileName(title: string): string {
  const name = title
    .replace(/[^a-zA-Z\d\-_\s]/g, '')
    .trim()
    .replace(/\s+/g, '-')
  return `${name || 'untitled-form'}.json`
}

/** Everything that makes a form, in a file that can be read back here or in another workspace. */
export function downloadFormExport(form: Form): void {
  const { title, description, questions, theme, settings, logic_rules, tags, language } = form
  const file = {
    version: 1,
    form: { title, description, questions, theme, settings, logic_rules, tags, language },
  }
  saveTextFile(formFileName(title), JSON.stringify(file, null, 2), 'application/json')
}

const notOurs = () => new Error('This file is not a valid form export')

/** The form in a file, with what it lacks filled in. */
export async function readFormExport(file: File): Promise<JsonObject & { form: JsonObject }> {
  if (!file.name.endsWith('.json')) throw new Error('Please select a .json file')
  let parsed: unknown
  try {
    parsed = JSON.parse(await file.text())
  } catch {
    throw notOurs()
  }
  const form = isObject(parsed) ? parsed.form : undefined
  const isWhole =
    isObject(form) &&
    (form.title === undefined || typeof form.title === 'string') &&
    Array.isArray(form.questions) &&
    readQuestions(form.questions).length === form.questions.length
  if (!isWhole) throw notOurs()
  return {
    ...(parsed as JsonObject),
    form: {
      ...form,
      theme: form.theme ?? readContent({}).theme,
      settings: form.settings ?? {},
      logic_rules: form.logic_rules ?? {},
      tags: form.tags ?? [],
    },
  }
}

/** Films and sounds are played where they lie, too: of those from elsewhere, the usual players are left. */
function withKnownMedia(question: FormQuestion): FormQuestion {
  const own = withOwnPictures(question)
  const address = own.media?.url
  const isKnown = address === undefined || ownMediaPath(address) || videoEmbedUrl(address)
  return isKnown ? own : { ...own, media: undefined }
}

/**
 * What a file brings into a new form. Media from elsewhere would tell others who looks at it, and alerts would tell them
 * who answers, without anybody here having asked for that.
 */
export function importedForm(form: JsonObject): FormChange {
  const content = readContent(form)
  const { submissionAlertRecipients: _, ...settings } = content.settings
  return {
    title: content.title,
    description: content.description,
    questions: content.questions.map(withKnownMedia) as never,
    theme: cleanTheme(content.theme) as never,
    settings: settings as never,
    logic_rules: content.logic_rules as never,
    tags: readList(form.tags).flatMap((tag) => readText(tag, '') || []),
    language: content.language,
  }
}
