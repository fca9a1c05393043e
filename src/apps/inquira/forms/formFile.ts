import { type FormQuestion, readContent, readQuestions } from '#lib/forms/form.ts'
import { languages } from '#lib/forms/languages.ts'
import { cleanTheme, ownMediaPath, withOwnPictures } from '#lib/forms/theme.ts'
import { isObject, type JsonObject, readList, readObject, readText } from '#lib/read.ts'
import { videoEmbedUrl } from '#lib/richText/videoEmbedUrl.ts'
import type { FormChange } from '../records/forms.ts'
import type { WrittenLanguage } from '../records/translations.ts'

/** "Customer Survey: Q3 2024!" is "Customer-Survey-Q3-2024.json". */
export function formFileName(title: string): string {
  const name = title
    .replace(/[^a-zA-Z\d\-_\s]/g, '')
    .trim()
    .replace(/\s+/g, '-')
  return `${name || 'untitled-form'}.json`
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

/** The further languages in a file, of those that forms speak. */
export const readLanguages = (stored: unknown, own: string): WrittenLanguage[] =>
  readList(stored).flatMap((each) => {
    const { code, isActive, texts } = readObject(each)
    const isKnown = code !== own && languages.some((language) => language.code === code)
    if (!isKnown) return []
    const written = Object.entries(readObject(texts)).flatMap(([key, text]) =>
      typeof text === 'string' && key.length <= 500 ? [[key, text.slice(0, 10_000)] as const] : [],
    )
    return {
      code: String(code),
      isActive: isActive !== false,
      texts: Object.fromEntries(written),
    }
  })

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
