/*
 * Shows one form with its title, its actions and the tab that is open. FormDetail finds the form
 * by id in the list from useForms, and LoadedForm builds everything around it. Which tab is open
 * isn't kept in state: a click opens another path in the frame, and the tab comes back as a prop.
 * All changes go through one update function, which is undefined for those who may not edit and is
 * handed on to the tab's screen and the versions dialog.
 */
import { ChevronLeft, Eye, FileQuestionMark, History as HistoryIcon, Link2 } from 'lucide-react'
import { Suspense, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { AppErrorBoundary } from '#core/ui/AppErrorBoundary.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { copyText } from '#core/ui/copyText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { Tabs } from '#core/ui/Tabs.tsx'
import { readList } from '#lib/read.ts'
import { InlineEdit } from '../builder/InlineEdit.tsx'
import { formCommands, formLink, publishCommand } from '../forms/formCommands.ts'
import { FormStatus } from '../parts/FormStatus.tsx'
import { useInquira } from '../parts/useInquira.ts'
import { useFormRights } from '../records/formRights.ts'
import { type FormView, untitled, useForms } from '../records/forms.ts'
import { formTabs } from './allTabs.ts'
import { PreviewDialog } from './PreviewDialog.tsx'
import { VersionsDialog } from './VersionsDialog.tsx'

/** One form, from its first question to its answers. */
export function FormDetail({ id, tab }: { id: string; tab: string | undefined }) {
  const { open } = useFrame()
  const { forms, query } = useForms()
  return (
    <QueryView
      query={query}
      failure="The form could not be loaded."
      loading={<ListSkeleton items={8} showAvatar={false} className="p-6" />}
    >
      {() => {
        // A form that isn't in the list, whatever the cause, leads to the empty state with a way
        // back to all forms.
        const form = forms.find((each) => each.id === id)
        return form ? (
          <LoadedForm form={form} tab={tab} />
        ) : (
          <EmptyState
            icon={FileQuestionMark}
            title="This form isn’t here"
            description="It may be in the trash, or its author doesn’t share it with you."
            actionLabel="Go to the forms"
            onAction={() => open('forms')}
            className="m-auto"
          />
        )
      }}
    </QueryView>
  )
}

/**
 * A component of its own because its hooks need a form. Calling them in FormDetail after the
 * search would make them depend on its result, which React's rules for hooks forbid.
 */
function LoadedForm({ form, tab }: { form: FormView; tab: string | undefined }) {
  const { id, title, status } = form
  // detail is cut at its slashes and loses its first two parts before the screen gets it:
  // 'a/comments/x/y' becomes 'x/y', and 'a/comments' becomes an empty text.
  const { open, detail } = useFrame()
  const { userId } = useInquira()
  const { createForm, updateForm } = useForms()
  const rights = useFormRights(form)
  const { mayEdit } = rights
  // A form without questions that still has the title for untitled ones starts with its title open
  // for typing. The same flag keeps the publish button in outline until there is a question.
  const hasQuestions = readList(form.questions).length > 0
  // Both dialogs are mounted only while their flag is set, so closing one drops its state and the
  // next opening starts afresh.
  const [isPreviewed, setPreviewed] = useState(false)
  const [isPast, setPast] = useState(false)
  // A missing or unknown tab falls back to the first one. The list of tabs must not be empty, as
  // the ! relies on it.
  const current = formTabs.find(({ key }) => key === tab) ?? formTabs[0]!
  const { Screen } = current
  // Binds the id, so a screen passes just the fields to change. Screens take an undefined update
  // as "read only"; DesignTab, for one, disables its controls then.
  const update = mayEdit
    ? (change: Parameters<typeof updateForm>[1]) => updateForm(id, change)
    : undefined

  const preview: Command = {
    id: 'form.preview',
    label: 'Preview',
    icon: Eye,
    run: () => setPreviewed(true),
  }
  const publish = publishCommand(form, mayEdit, userId)
  // After copying, the copy is opened. Once the form is gone, the list of forms is opened, since
  // staying here would end in the empty state.
  const others = formCommands(form, {
    rights,
    createForm,
    onCopied: (copy) => open(`forms/${copy}`),
    onGone: () => open('forms'),
  })
  const past: Command = {
    id: 'form.versions',
    label: 'Versions',
    icon: HistoryIcon,
    run: () => setPast(true),
  }
  // The commands of the "More" menu, with the versions first. Preview and publish are left out
  // because they have buttons of their own in the header.
  const more = [past, ...others]
  // Registers every command of this form, the two with buttons included. Publish is registered for
  // readers too, though its button is drawn just for editors; publishCommand is told about the
  // right through mayEdit.
  useCommands([preview, publish, ...more])

  // The error boundary carries the tab's key, so changing tabs mounts a new one; otherwise an
  // error in one tab would stay on screen in the next. Suspense shows the skeleton while a tab's
  // screen is still being loaded. A tab with isFull gets a flex column and sees to its own
  // scrolling, the others get padding and scroll here.
  return (
    <div className="flex h-full min-h-0 flex-col">
      <header className="flex shrink-0 flex-wrap items-center gap-x-3 gap-y-2 px-4 pt-3 pb-1">
        <IconButton
          icon={ChevronLeft}
          size="icon-sm"
          label="All forms"
          onClick={() => open('forms')}
        />
        <div className="flex min-w-0 flex-1 basis-60 items-center gap-2.5 *:last:shrink-0">
          <h2 className="flex min-w-0 px-1 font-semibold text-base">
            <InlineEdit
              value={title}
              onChange={(next) => update?.({ title: next })}
              disabled={!update}
              preventEmpty
              selectAllOnFocus
              startsOpen={!hasQuestions && title === untitled}
              label="Title of the form"
              className="truncate whitespace-nowrap"
            />
          </h2>
          <FormStatus form={form} />
        </div>
        <div className="flex items-center gap-2">
          {status === 'published' && (
            <Button
              variant="ghost"
              size="sm"
              onClick={() => copyText(formLink(form), 'Link copied')}
            >
              <Link2 aria-hidden />
              <span className="max-sm:sr-only">Copy link</span>
            </Button>
          )}
          <CommandButton command={preview} size="sm" iconOnPhone />
          {mayEdit && (
            <CommandButton
              command={publish}
              // The first question comes before.
              variant={hasQuestions ? 'default' : 'outline'}
              size="sm"
              iconOnPhone
            />
          )}
          <CommandMenu commands={more} label="More" />
        </div>
      </header>
      <Tabs
        label="Parts of the form"
        tabs={formTabs.map(({ key, label }) => ({ value: key, label }))}
        value={current.key}
        onValueChange={(key) => open(`forms/${id}/${key}`)}
        className="shrink-0 [&>:first-child]:px-6"
      />
      <div
        className={cn(
          '@container/view min-h-0 flex-1',
          current.isFull ? 'flex flex-col' : 'relative overflow-y-auto px-6 py-5',
        )}
      >
        <AppErrorBoundary key={current.key}>
          <Suspense fallback={<ListSkeleton items={6} showAvatar={false} className="p-6" />}>
            <Screen form={form} update={update} detail={detail.split('/').slice(2).join('/')} />
          </Suspense>
        </AppErrorBoundary>
      </div>
      {isPast && <VersionsDialog form={form} update={update} onClose={() => setPast(false)} />}
      {isPreviewed && <PreviewDialog form={form} onClose={() => setPreviewed(false)} />}
    </div>
  )
}
