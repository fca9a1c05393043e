import { readTheme } from '#lib/forms/form.ts'
import { isObject } from '#lib/read.ts'
import type { Form, FormChange } from '../records/forms.ts'

/** What a published version brings back into the form. What it lacks stays, and so do colours that it doesn't name. */
export function restoredFrom(snapshot: unknown, form: Form): FormChange {
  if (!isObject(snapshot)) throw new Error('This version can’t be read.')
  const { title, description, questions, theme, logic_rules, settings, language } = snapshot
  return {
    ...(typeof title === 'string' && { title }),
    ...(description !== undefined && { description: description as string | null }),
    ...(Array.isArray(questions) && { questions: questions as never }),
    ...(isObject(theme) && { theme: { ...readTheme(form.theme), ...theme } as never }),
    ...(isObject(logic_rules) && { logic_rules: logic_rules as never }),
    ...(isObject(settings) && { settings: settings as never }),
    ...(typeof language === 'string' && { language }),
  }
}
