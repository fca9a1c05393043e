/*
 * Shows the forms of a workspace with their totals, and offers the ways to begin a new one.
 * `useForms` gives the list; the stored look and the search narrow it to `shown`, which takes the
 * place of the query's data, so that a search without a match leads to the empty state. The totals
 * above go by all forms, whatever is filtered. Cards and rows get the same two callbacks, kept
 * stable for their `memo`. New forms come from a command or from a chosen file, and either way the
 * page moves on to the id that was made.
 */
import { useQuery } from '@tanstack/react-query'
import {
  Ellipsis,
  FileUp,
  LayoutGrid,
  List,
  ListChecks,
  MessageSquareText,
  Plus,
  Rocket,
  SearchX,
  Sparkles,
} from 'lucide-react'
import { useCallback, useRef } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { CommandButton, CommandItem } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { KpiCard } from '#core/ui/KpiCard.tsx'
import { useListState } from '#core/ui/keptInList.ts'
import { DropdownMenu } from '#core/ui/Menu.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Page, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { sum } from '#lib/number.ts'
import { readObject, readOneOf } from '#lib/read.ts'
import { matchesSearch } from '#lib/text.ts'
import { startOfForms } from '../appSettings/appSettings.ts'
import { AmbientBackdrop } from '../parts/AmbientBackdrop.tsx'
import { useInquira } from '../parts/useInquira.ts'
import { useRightsOf } from '../records/formRights.ts'
import { type FormView, useForms } from '../records/forms.ts'
import { takeFormFile } from './exchangeForms.ts'
import { FormCard } from './FormCard.tsx'
import { FormCardSkeleton } from './FormCardSkeleton.tsx'
import { FormRow } from './FormRow.tsx'
import { formCommands } from './formCommands.ts'

/**
 * The workspace is part of the key, so the figures of one are never shown for another. Without an
 * id the key holds null and the query stays off.
 */
const days = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['inquira-days', workspaceId ?? null],
    tables: ['inquira_responses', 'inquira_forms'],
    enabled: Boolean(workspaceId),
    // The `!` holds because `enabled` is false as long as there is no id.
    read: () => callDatabase('inquira_days', { p_workspace_id: workspaceId! }),
  })

/**
 * Reads the kept look back from storage, where anything may stand. Each part falls back by itself:
 * a stored layout of 'list' with an unknown status gives the list with all forms.
 */
const readLook = (stored: unknown) => {
  const look = readObject(stored)
  return {
    layout: readOneOf(look.layout, ['list', 'cards'], 'cards'),
    status: readOneOf(look.status, ['all', 'draft', 'published', 'closed'], 'all'),
  }
}

/**
 * The values have to be the same as those that `readLook` accepts. One that is added only here
 * would be offered, but turn back into 'all' when it is read from storage.
 */
const statuses = [
  { value: 'all', label: 'All forms' },
  { value: 'draft', label: 'Drafts' },
  { value: 'published', label: 'Published' },
  { value: 'closed', label: 'Closed' },
] as const

/** These fill the screen. The others are drawn whole once they come near it. */
const drawnAtOnce = 24

/** All forms, with how they do. */
export function FormsHome() {
  // A missing id becomes an empty string here, as the functions below that take one expect a
  // string.
  const { workspaceId = '', userId = '', canEdit } = useInquira()
  const rightsOf = useRightsOf()
  const { open } = useFrame()
  const { forms, query, createForm } = useForms()
  // The empty string is turned back into undefined, which keeps the query off. Until the days are
  // there, `month` is an empty list, and the cards can be drawn without a check.
  const { data: month = [] } = useQuery(days(workspaceId || undefined))
  const [look, setLook] = useStoredValue('inquira-forms', readLook)
  const [search, setSearch] = useListState('search', '')
  // Points to the hidden file input further down, which the import command clicks.
  const file = useRef<HTMLInputElement>(null)
  // Kept the same between renders, as is `commandsOf` below. A new function each time would redraw
  // every card and row at each letter typed into the search.
  const openForm = useCallback(({ id }: Pick<FormView, 'id'>) => open(`forms/${id}`), [open])
  // Builds the commands for one form when a card or row asks for them, with the rights for just
  // that form. No `onGone` is passed, since this page stays where it is when a form goes into the
  // trash.
  const commandsOf = useCallback(
    (form: FormView) =>
      formCommands(form, {
        rights: rightsOf(form),
        createForm,
        onCopied: (id) => open(`forms/${id}`),
      }),
    [rightsOf, createForm, open],
  )
  // Both conditions must hold. With 'draft' chosen and “tea” searched, a published form about tea
  // is left out, and so is a draft that has the word in neither title, description nor tags.
  const shown = forms.filter(
    ({ status, title, description, tags }) =>
      (look.status === 'all' || status === look.status) &&
      matchesSearch(search, [title, description, ...tags]),
  )

  const add: Command = {
    id: 'form.add',
    label: 'New form',
    icon: Plus,
    shortcut: '⌘N',
    available: canEdit,
    // `createForm` gives the id back directly and not as a promise, so the new form's page opens
    // without waiting.
    run: () => open(`forms/${createForm(startOfForms())}`),
  }
  const describe: Command = {
    id: 'form.describe',
    label: 'Describe a form',
    icon: Sparkles,
    available: canEdit,
    run: () => open('templates/describe'),
  }
  const bringIn: Command = {
    id: 'form.import',
    label: 'Read a form from a file…',
    icon: FileUp,
    available: canEdit,
    // Only opens the browser's file picker. What is chosen arrives in the input's `onChange`,
    // which hands it to `take`.
    run: () => file.current?.click(),
  }
  // Registered together on each render, whether they are available or not; `available` carries the
  // right to edit. The toolbar uses the same objects, so label and action can't differ between the
  // two.
  useCommands([add, describe, bringIn])
  // Reads the chosen file and opens the form made of it. It catches its own errors, which is why
  // the input may call it without waiting for it.
  const take = async (chosen: File | undefined) => {
    if (!chosen) return
    try {
      // The address is put together only after the whole import is through, languages included. If
      // a step throws, the page stays here and the error's message is shown.
      open(`forms/${await takeFormFile(chosen, { workspaceId, userId, createForm })}`)
    } catch (error) {
      toast.error((error as Error).message)
    }
  }

  // A form that is `over` still has the status 'published' but isn't counted. Of five published
  // forms with one over, the card says 4, while the filter “Published” lists all five.
  const published = forms.filter(({ status, over }) => status === 'published' && !over).length
  // Added up over `forms` and not over `shown`, so the totals stand still while someone searches.
  const responses = sum(forms.map(({ responseCount }) => responseCount))
  const views = sum(forms.map(({ viewCount }) => viewCount))

  return (
    <Page className="relative isolate">
      <AmbientBackdrop intensity="subtle" />
      {forms.length > 0 && (
        <div className="grid shrink-0 @2xl/view:grid-cols-4 grid-cols-2 gap-3">
          <KpiCard
            label="Forms"
            value={forms.length}
            icon={ListChecks}
            subtitle="In this workspace"
          />
          <KpiCard label="Published" value={published} icon={Rocket} subtitle="Taking answers" />
          <KpiCard
            label="Answers"
            value={responses}
            icon={MessageSquareText}
            sparkData={month.map((day) => day.responses)}
            subtitle={`${writeFigure(sum(month.map((day) => day.responses)))} in 30 days`}
          />
          <KpiCard
            label="Views"
            value={views}
            icon={LayoutGrid}
            sparkData={month.map((day) => day.views)}
            subtitle={`${writeFigure(sum(month.map((day) => day.views)))} in 30 days`}
          />
        </div>
      )}
      <Toolbar>
        <SearchField label="Search forms" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Status"
          options={[...statuses]}
          value={look.status}
          onValueChange={(status) => setLook({ ...look, status })}
          className="w-36"
        />
        <div className="ml-auto flex items-center gap-2">
          <SegmentedControl
            label="Layout"
            value={look.layout}
            onValueChange={(layout) => setLook({ ...look, layout })}
            options={[
              { value: 'cards', name: 'Cards', label: <LayoutGrid aria-hidden /> },
              { value: 'list', name: 'List', label: <List aria-hidden /> },
            ]}
          />
          {canEdit && (
            <>
              <DropdownMenu
                align="end"
                trigger={
                  <IconButton icon={Ellipsis} label="More ways to begin" variant="outline" />
                }
              >
                <CommandItem command={describe} />
                <CommandItem command={bringIn} />
              </DropdownMenu>
              <CommandButton command={add} variant="default" />
            </>
          )}
        </div>
      </Toolbar>
      <input
        ref={file}
        type="file"
        hidden
        accept=".json"
        onChange={(event) => {
          void take(event.target.files?.[0])
          // Browsers report no change when the same file is chosen twice in a row, so the input is
          // emptied to let it be picked again. This has to come after the line above, which has
          // taken the file out by then.
          event.target.value = ''
        }}
      />
      <QueryView
        query={{ ...query, data: query.data && shown }}
        failure="The forms could not be loaded."
        loading={
          <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-3">
            {[0, 1, 2, 3].map((i) => (
              <FormCardSkeleton key={i} delay={i * 0.05} />
            ))}
          </div>
        }
        empty={
          forms.length > 0 ? (
            <EmptyState icon={SearchX} title="No forms found" />
          ) : (
            <EmptyState
              icon={ListChecks}
              title="No forms yet"
              description={
                canEdit
                  ? 'Describe one, take a template, or begin with an empty page.'
                  : 'Forms that colleagues share with you will stand here.'
              }
              command={canEdit && add}
              isSecondOffer
              secondaryAction={
                canEdit
                  ? { label: 'See the templates', onClick: () => open('templates') }
                  : undefined
              }
            />
          )
        }
      >
        {(rows) =>
          look.layout === 'cards' ? (
            <ul className="grid shrink-0 grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-3">
              {rows.map((form, index) => (
                <li key={form.id}>
                  <FormCard
                    form={form}
                    isFirst={index < drawnAtOnce}
                    onOpen={openForm}
                    commandsOf={commandsOf}
                  />
                </li>
              ))}
            </ul>
          ) : (
            <ul className="flex shrink-0 flex-col gap-2">
              {rows.map((form, index) => (
                <li key={form.id}>
                  <FormRow
                    form={form}
                    isFirst={index < drawnAtOnce}
                    onOpen={openForm}
                    commandsOf={commandsOf}
                  />
                </li>
              ))}
            </ul>
          )
        }
      </QueryView>
    </Page>
  )
}
