import { collectTranslatableStrings } from '#lib/forms/collectStrings.ts'
import { readQuestions } from '#lib/forms/form.ts'
import type { Form } from '../records/forms.ts'
import { completion } from '../translations/completion.ts'

/** A language that a form is offered in besides its own. */
export interface OfferedLanguage {
  form_id: string
  language_code: string
  is_active: boolean
  /** Of the texts that are translated. */
  string_keys: string[]
  changed_at: string | null
}

export interface LanguageOfForms {
  code: string
  /** Over all forms. In those that aren't offered in it, nothing is translated. */
  progress: ReturnType<typeof completion>
  updatedAt?: string
  /** Whether visitors of some form can choose it. */
  isActive: boolean
  forms: {
    form: Pick<Form, 'id' | 'title'>
    progress: ReturnType<typeof completion>
    /** The form is written in it, or can be read in it; else its texts only wait for that. */
    state: 'own' | 'offered' | 'off' | 'none'
  }[]
}

type Written = Pick<Form, 'id' | 'title' | 'description' | 'questions' | 'language'>

/** The languages of all these forms, the usual one first and the others in the order of how many forms speak them. */
export function languagesOfForms(
  forms: readonly Written[],
  offered: readonly OfferedLanguage[],
  usual: string,
): LanguageOfForms[] {
  const known = forms.map((form) => ({
    form,
    strings: collectTranslatableStrings(
      readQuestions(form.questions),
      form.title,
      form.description,
      form.language,
    ),
  }))
  const byForm = Map.groupBy(offered, ({ form_id }) => form_id)
  const codes = new Set([
    usual,
    ...forms.map(({ language }) => language),
    ...offered.map(({ language_code }) => language_code),
  ])
  const found = [...codes].map((code): LanguageOfForms => {
    const rows = known.map(({ form, strings }) => {
      const row = byForm.get(form.id)?.find(({ language_code }) => language_code === code)
      const isOwn = form.language === code
      const texts = isOwn
        ? strings.map(({ key, defaultValue }) => [key, defaultValue])
        : (row?.string_keys ?? []).map((key) => [key, key])
      return {
        form,
        row,
        progress: completion(strings, Object.fromEntries(texts)),
        state: isOwn
          ? ('own' as const)
          : row
            ? row.is_active
              ? ('offered' as const)
              : ('off' as const)
            : ('none' as const),
      }
    })
    const sum = (of: 'done' | 'total') => rows.reduce((all, { progress }) => all + progress[of], 0)
    const [done, total] = [sum('done'), sum('total')]
    const updatedAt = rows
      .flatMap(({ row }) => row?.changed_at ?? [])
      .sort()
      .at(-1)
    return {
      code,
      // Rounded down: 199 of 200 isn't all.
      progress: { done, total, percent: total ? Math.floor((done / total) * 100) : 100 },
      ...(updatedAt && { updatedAt }),
      isActive: rows.some(({ state }) => state === 'own' || state === 'offered'),
      forms: rows.map(({ form, progress, state }) => ({ form, progress, state })),
    }
  })
  const speakers = ({ forms: rows }: LanguageOfForms) =>
    rows.filter(({ state }) => state !== 'none').length
  return found.sort(
    (a, b) => Number(b.code === usual) - Number(a.code === usual) || speakers(b) - speakers(a),
  )
}
