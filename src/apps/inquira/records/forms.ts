import { useQuery } from '@tanstack/react-query'
import { useCallback, useMemo } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { keptTable } from '#core/live/keptTable.ts'
import { keptListOf } from '#core/live/openLists.ts'
import { useKeptList } from '#core/live/useKeptList.ts'
import { localToday } from '#lib/day.ts'
import { defaultTheme, readSettings } from '#lib/forms/form.ts'
import { useInquira } from '../parts/useInquira.ts'

export const untitled = 'Untitled Form'

export type Form = Row<'inquira_forms'>
export type FormChange = Partial<
  Pick<
    Form,
    | 'title'
    | 'description'
    | 'questions'
    | 'theme'
    | 'settings'
    | 'logic_rules'
    | 'tags'
    | 'folder'
    | 'language'
  >
>

/** Two people who build one form are merged by its questions, and by what each of these holds. */
export const keptForms = keptTable({
  table: 'inquira_forms',
  scope: 'workspace_id',
  fields: [
    'title',
    'description',
    'questions',
    'theme',
    'settings',
    'logic_rules',
    'tags',
    'folder',
    'language',
  ],
  parts: { questions: 3, theme: 1, settings: 1, logic_rules: 3 },
  latestWins: ['theme', 'theme.*', 'settings.*', 'questions.*.required', 'folder'],
  texts: ['title', 'description', 'questions.*.title', 'questions.*.description'],
  // Translations and counts go by the keys, and would be those of another text.
  together: [
    ['questions.*.options', 'questions.*.optionKeys'],
    ['questions.*.validation.matrixRows', 'questions.*.validation.matrixRowKeys'],
    ['questions.*.validation.matrixColumns', 'questions.*.validation.matrixColumnKeys'],
  ],
  // Texts and their keys go by their places, as do the columns and rows that matrix answers name.
  ordered: [
    'questions.*.options',
    'questions.*.optionKeys',
    'questions.*.validation.matrixRows',
    'questions.*.validation.matrixRowKeys',
    'questions.*.validation.matrixColumns',
    'questions.*.validation.matrixColumnKeys',
  ],
  order: (a, b) => (a.updated_at < b.updated_at ? 1 : -1),
})

/** The forms that somebody has put away, the latest first. */
export const trashOf = (userId: string | undefined) =>
  tableQuery({
    key: ['inquira-trash', userId ?? null],
    tables: ['inquira_trash'],
    enabled: Boolean(userId),
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from('inquira_trash')
          .select()
          .eq('deleted_by', userId ?? '')
          .order('deleted_at', { ascending: false })
          .order('form_id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/** Which forms are in somebody's trash, of those that the reader sees. */
const allTrash = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['inquira-trash', 'all', workspaceId ?? null],
    tables: ['inquira_trash'],
    enabled: Boolean(workspaceId),
    isKept: true,
    read: async () =>
      (await callDatabase('inquira_trashed', { p_workspace_id: workspaceId! })) ?? [],
  })

const counts = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['inquira-counts', workspaceId ?? null],
    tables: ['inquira_responses', 'inquira_forms'],
    enabled: Boolean(workspaceId),
    read: () => callDatabase('inquira_counts', { p_workspace_id: workspaceId! }),
  })

export interface FormView extends Form {
  responseCount: number
  viewCount: number
  /** Why nobody can answer it, though it is published. */
  over: 'full' | 'past' | undefined
  /** Of those who began, how many came to the end, in whole percent. */
  completionRate: number
}

/** A place stays taken once its answer was deleted for its age. */
function whyOver({ status, settings }: Form, taken: number): FormView['over'] {
  const { closesOn, mostResponses } = readSettings(settings)
  if (status !== 'published') return undefined
  if (closesOn && closesOn < localToday()) return 'past'
  return mostResponses && taken >= mostResponses ? 'full' : undefined
}

/** The forms that somebody may see, but for those in the trash, and all that can be done to them. */
export function useForms() {
  const { workspaceId = '', userId = '' } = useInquira()
  const list = useKeptList(keptForms, workspaceId)
  const { change } = list
  const { data: trash } = useQuery(allTrash(workspaceId || undefined))
  const { data: counted } = useQuery(counts(workspaceId || undefined))
  const forms = useMemo(() => {
    const gone = new Set(trash)
    const byForm = new Map(counted?.map((row) => [row.form_id, row]))
    return list.rows.flatMap((form): FormView[] => {
      if (gone.has(form.id)) return []
      const { responses = 0, partials = 0, views = 0, expired = 0 } = byForm.get(form.id) ?? {}
      const begun = responses + partials
      return [
        {
          ...form,
          responseCount: responses,
          viewCount: views,
          over: whyOver(form, responses + expired),
          completionRate: begun ? Math.round((responses / begun) * 100) : 0,
        },
      ]
    })
  }, [list.rows, trash, counted])

  const updateForm = useCallback(
    (id: string, fields: FormChange) => change({ changed: new Map([[id, fields]]) }),
    [change],
  )
  const createForm = useCallback(
    (given: FormChange = {}): string => {
      const id = crypto.randomUUID()
      const now = new Date().toISOString()
      const form: Form = {
        description: null,
        questions: [],
        theme: { ...defaultTheme },
        settings: {},
        logic_rules: {},
        tags: [],
        folder: null,
        language: 'en',
        ...given,
        id,
        workspace_id: workspaceId,
        user_id: userId,
        title: given.title?.trim() || untitled,
        status: 'draft',
        slug: null,
        published_at: null,
        closed_at: null,
        version_id: null,
        created_at: now,
        updated_at: now,
      }
      change({ added: [form] })
      return id
    },
    [change, workspaceId, userId],
  )
  return { list, query: list.query, forms, updateForm, createForm }
}

/** Everything of a form but its public life, under a name of its own. */
export const copyOf = (form: Form): FormChange => {
  const { title, description, questions, theme, settings, logic_rules, tags, folder, language } =
    form
  return {
    title: `${title || untitled} (Copy)`,
    description,
    questions,
    theme,
    settings,
    logic_rules,
    tags,
    folder,
    language,
  }
}

/** What was written last may still be on its way, and what is published is what the server has. */
export async function allStored(userId: string, workspaceId: string): Promise<void> {
  const list = keptListOf(keptForms, userId, workspaceId)
  for (let tries = 0; list.state().waitingCount > 0; tries += 1) {
    if (tries === 150) {
      throw new Error('Your latest changes haven’t reached the server. Check your connection.')
    }
    await new Promise((done) => setTimeout(done, 100))
  }
}

export const publishForm = ({ id, workspace_id }: Form, userId: string) =>
  write({
    run: async () => {
      await allStored(userId, workspace_id)
      return callDatabase('inquira_publish', { p_form_id: id })
    },
    changes: ['inquira_forms', 'inquira_versions'],
    success: 'The form is published',
    failure: 'The form wasn’t published',
  })

export const closeForm = (id: string) =>
  write({
    run: () => callDatabase('inquira_close', { p_form_id: id }),
    changes: ['inquira_forms'],
    success: 'The form takes no more answers',
    failure: 'The form wasn’t closed',
  })

export const trashForm = (id: string) =>
  write({
    run: async () => dataOf(await supabase.from('inquira_trash').insert({ form_id: id })),
    changes: ['inquira_trash'],
    success: 'Moved to the trash, where it stays for 30 days',
  })
