import { type FormSettings, readSettings, readTheme } from '#lib/forms/form.ts'
import { isObject } from '#lib/read.ts'
import type { Form, FormChange } from '../records/forms.ts'

/**
 * When a form closes, whom it tells and how long it keeps answers holds at once, and not from the next publishing on. An old
 * last day would shut out visitors, and an old term delete answers.
 */
const running = [
  'submissionAlertRecipients',
  'closesOn',
  'mostResponses',
  'retentionDays',
] as const satisfies (keyof FormSettings)[]

function restoredSettings(former: object, own: FormSettings): FormSettings {
  const isRunning = ([name]: [string, unknown]) => running.some((each) => each === name)
  return Object.fromEntries([
    ...Object.entries(former).filter((entry) => !isRunning(entry)),
    ...Object.entries(own).filter(isRunning),
  ])
}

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
    ...(isObject(settings) && {
      settings: restoredSettings(settings, readSettings(form.settings)) as never,
    }),
    ...(typeof language === 'string' && { language }),
  }
}
