/*
 * Draws the mail screen: the thread list, and beside it or in its place the open thread. The
 * frame's address says which folder or label and which thread are shown, so select changes the
 * address and the rest follows from it. Search text, category and filters are gathered into one
 * wish for useThreads, while demo mode takes sample threads instead. Keys, rows, the selection bar
 * and the command list share one set of commands, which receives moveOn to choose what opens next.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import {
  Archive,
  Forward,
  Inbox,
  Keyboard,
  type LucideIcon,
  MailOpen,
  PenLine,
  Reply,
  ReplyAll,
  Star,
  Trash2,
} from 'lucide-react'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { queryClient } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { cn } from '#core/ui/cn.ts'
import { useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SelectionBar } from '#core/ui/SelectionBar.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { useRowSelection } from '#core/ui/useRowSelection.ts'
import { useSettled } from '#core/ui/useSettled.ts'
import { readList, readObject, readOneOf } from '#lib/read.ts'
import { useCompose } from '../compose/useCompose.ts'
import { sample } from '../demo/demoFigures.ts'
import { demoThreads } from '../demo/demoThreads.ts'
import { InboxHealthBadge } from '../insights/InboxHealthBadge.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { labels } from '../records/labels.ts'
import type { MailThread } from '../records/mail.ts'
import { type ThreadWish, threadQuery, useMailCounts, useThreads } from '../records/threads.ts'
import { type MailText, useMailLocale } from '../texts/useMailLocale.tsx'
import { ThreadView } from '../thread/ThreadView.tsx'
import { CategoryBar, QuickFilterBar } from './filterBars.tsx'
import { folders, type QuickFilter, quickFilters } from './folders.ts'
import { groupThreads, type ThreadListItem } from './groupThreads.ts'
import { LabelMenu } from './LabelMenu.tsx'
import { MailSearch } from './MailSearch.tsx'
import { OtherMailboxes } from './OtherMailboxes.tsx'
import { ProviderSearchPanel } from './ProviderSearchPanel.tsx'
import { ShortcutsHelpDialog } from './ShortcutsHelpDialog.tsx'
import { SnoozeMenu } from './SnoozeMenu.tsx'
import { searchWish } from './searchQuery.ts'
import { ThreadRow } from './ThreadRow.tsx'
import { useMailKeyboard } from './useMailKeyboard.ts'
import { useThreadCommands } from './useThreadCommands.ts'

/**
 * These lists give the allowed values, and useMailViewPrefs checks what is stored against them.
 */
export const viewModes = ['comfortable', 'compact'] as const
export const panePositions = ['right', 'off'] as const

/** How somebody looks at a mailbox on this device. */
export const useMailViewPrefs = (accountId: string | null) =>
  useStoredValue(`postara_view_${accountId}`, (stored) => {
    // Stored preferences may be missing or hold unknown values. Each field is checked by itself,
    // so one bad value falls back to its default without losing the other.
    const { viewMode, readingPanePosition } = readObject(stored)
    return {
      viewMode: readOneOf(viewMode, viewModes, 'comfortable'),
      readingPanePosition: readOneOf(readingPanePosition, panePositions, 'right'),
    }
  })

/** A folder or a label of the mailbox: its threads, and the one that is open. */
export default function Mailbox() {
  const { t } = useMailLocale()
  const { view, detail, open, isNarrow } = useFrame()
  const { accountId, demoMode } = useMailAccounts()
  const { openCompose, composeOpen } = useCompose()
  const [prefs] = useMailViewPrefs(accountId)
  const isLabel = view === 'label'
  // In a folder the detail is just the thread's id. In a label it is the label's id, then the
  // thread's: "L1/T7" gives L1 and T7, and "L1" alone means that no thread is open.
  const [first = '', second = ''] = detail.split('/')
  const selectedId = (isLabel ? second : first) || undefined
  // Stays undefined in a folder, and in a label for as long as its row is not in the list.
  const label = labels.useList(accountId).rows.find(({ id }) => isLabel && id === first)
  // The address without a thread: select adds an id to it to open one and uses it bare to close.
  const place = isLabel ? `label/${first}` : view
  const [search, setSearch] = useState('')
  // The field shows search at once, while the queries use sought, which follows it, so that not
  // every letter starts a new one.
  const sought = useSettled(search, 200)
  const [category, setCategory] = useState<string>()
  // Filter names come from storage, so those that quickFilters does not know are dropped before
  // they reach a query.
  const [active, setActive] = useStoredValue(`postara_filters_${accountId}`, (stored) =>
    readList(stored).filter((key): key is QuickFilter => quickFilters.includes(key as QuickFilter)),
  )
  const [areKeysShown, setKeysShown] = useState(false)
  // Remembered by text, so the parts of the wish stay the same objects until the text changes.
  const { words, operators } = useMemo(() => searchWish(sought), [sought])
  // Operators count on their own, so a query without a single plain word is still a search.
  const isSearch = words !== '' || Object.keys(operators).length > 0
  // Searching from sent looks through all, while searching from trash stays in trash. A label view
  // also uses all and narrows by the label's name; until that name is known a single space stands
  // in, so the condition is still present. The parts that do not apply spread false, which adds
  // nothing.
  const wish: ThreadWish = {
    // What is looked for may lie anywhere, unless somebody looks through the trash.
    folder: isLabel || (isSearch && !['trash', 'junk'].includes(view)) ? 'all' : view,
    ...(isLabel && { label: label?.name ?? ' ' }),
    ...(isSearch && { words, operators }),
    ...(category && { category }),
    ...(active.length > 0 && { filters: active }),
  }
  const stored = useThreads(accountId, wish)
  // The hooks above run in demo mode too, since React needs the same hooks in each render; their
  // result is just not used then.
  const { threads, query, readOn } = demoMode ? demoList(view) : stored
  const counts = useMailCounts(accountId, isLabel ? 'all' : view)
  const selection = useRowSelection()
  const { selected, clear } = selection
  // Ticks are kept as ids. Reducing them to the listed threads means that bulk commands never
  // touch a row that has left the list.
  const ticked = threads.filter(({ id }) => selected.has(id))
  // Holds the id that commands aim at. The address changes a moment after select, so a key pressed
  // right after another would still find the old thread in selectedId. The effect below brings the
  // two together when the address changes by another way.
  const aimedAt = useRef(selectedId)
  useEffect(() => {
    aimedAt.current = selectedId
  }, [selectedId])
  const select = useCallback(
    (id: string | undefined) => {
      // Must come before open, so that the next key already finds the new target.
      aimedAt.current = id
      void open(id ? `${place}/${id}` : place)
    },
    [open, place],
  )

  /** The next one opens, as if the list closed up. */
  const moveOn = useCallback(
    (gone: readonly MailThread[]) => {
      clear()
      // Reads the ref and not selectedId, so that several quick commands in a row each start from
      // the thread chosen last.
      const at = threads.findIndex(({ id }) => id === aimedAt.current)
      // If the open thread is not among those that went, it stays open.
      if (at < 0 || !gone.some(({ id }) => id === aimedAt.current)) return
      // Looks down the list first, then upwards from the nearest. With A, B, C, D and C open,
      // removing C tries D, B, A and takes D; removing C and D takes B. With nothing left the
      // result is undefined, and select closes the view.
      const next = [...threads.slice(at + 1), ...threads.slice(0, at).reverse()].find(
        ({ id }) => !gone.some((each) => each.id === id),
      )
      select(next?.id)
    },
    [threads, select, clear],
  )
  const commands = useThreadCommands(moveOn)
  const current = threads.find(({ id }) => id === selectedId)
  // Makes a handler that looks up its thread when it runs, not when it is made. If the target is
  // not in the list, nothing happens.
  const on = (run: (thread: MailThread) => unknown) => () => {
    const thread = threads.find(({ id }) => id === aimedAt.current)
    if (thread) void run(thread)
  }
  // The keys for new mail and undo are not wrapped in on, because they work without an open
  // thread.
  useMailKeyboard({
    // A function, so that the handler gets the target of this moment and not that of the last
    // render.
    selectedId: () => aimedAt.current,
    threadIds: threads.map(({ id }) => id),
    composeOpen,
    select,
    jumpTo: (folder) => void open(folder),
    does: {
      s: on((thread) => commands.star([thread])),
      e: on((thread) => commands.archive([thread])),
      '#': on((thread) => commands.trash([thread])),
      I: on((thread) => commands.act([thread], 'mark_read')),
      U: on((thread) => commands.act([thread], 'mark_unread')),
      r: on(commands.reply),
      a: on(commands.replyAll),
      f: on(commands.forward),
      x: on((thread) =>
        selection.toggle(
          thread.id,
          threads.map(({ id }) => id),
        ),
      ),
      c: () => openCompose('new'),
      z: commands.undo,
    },
  })

  // Their keys are followed above.
  const offer = (id: MailText, icon: LucideIcon, run: (thread: MailThread) => unknown) => ({
    id: `postara.${id}`,
    label: t(id),
    icon,
    group: current?.subject || t('list.noSubject'),
    available: current !== undefined,
    run: on(run),
  })
  // The thread's commands stand under its subject and are available only while the open thread is
  // in the list. They run through on, just as the keys do.
  useCommands([
    offer('threadMenu.reply', Reply, commands.reply),
    offer('threadMenu.replyAll', ReplyAll, commands.replyAll),
    offer('threadMenu.forward', Forward, commands.forward),
    offer('threadMenu.archive', Archive, (thread) => commands.archive([thread])),
    offer('threadMenu.trash', Trash2, (thread) => commands.trash([thread])),
    offer('threadMenu.markUnread', Inbox, (thread) => commands.act([thread], 'mark_unread')),
    {
      // In place of the frame's, which knows nothing of mail.
      id: 'shortcuts.show',
      label: t('kbd.title'),
      icon: Keyboard,
      shortcut: '?',
      run: () => setKeysShown(true),
    },
  ])

  // Most go on with the next one.
  const at = threads.findIndex(({ id }) => id === selectedId)
  // The last thread has no next one, and an open thread that is not listed has no place to count
  // from. Samples are not fetched, so demo mode gives undefined too.
  const nextId = at < 0 || demoMode ? undefined : threads[at + 1]?.id
  useEffect(() => {
    // The effect hangs on the id alone, so a refreshed list with the same next thread does not run
    // it again.
    if (nextId) void queryClient.prefetchQuery(threadQuery(nextId))
  }, [nextId])

  // One pane at a time, either for want of room or by choice. The list then gives way once a
  // thread is open; otherwise both stand side by side.
  const isAlone = isNarrow || prefs.readingPanePosition === 'off'
  const isListShown = !isAlone || !selectedId
  return (
    <div className="flex min-h-0 flex-1">
      {isListShown && (
        <section
          aria-label={label?.name ?? t(`folder.${view as 'inbox'}`)}
          className={cn(
            'flex min-h-0 flex-col',
            isAlone ? 'flex-1' : 'w-[clamp(20rem,34%,28rem)] shrink-0 border-e',
          )}
        >
          <div className="grid gap-2 border-b px-3 py-2">
            <MailSearch value={search} onChange={setSearch}>
              <QuickFilterBar counts={counts.filters} active={active} onChange={setActive} />
            </MailSearch>
            {view === 'inbox' && <CategoryBar active={category} onChange={setCategory} />}
          </div>
          {words && !demoMode && <OtherMailboxes words={words} onOpen={select} />}
          <QueryView
            query={query}
            failure={t('list.failed')}
            loading={<ListSkeleton items={9} className="p-3" />}
            isEmpty={(data) => data.length === 0}
            empty={
              isSearch && words && accountId ? (
                <ProviderSearchPanel query={sought.trim()} onOpen={select} />
              ) : (
                <ThreadListEmpty
                  folder={isLabel ? 'all' : view}
                  isSearch={isSearch || active.length > 0 || category !== undefined}
                />
              )
            }
          >
            {(found) => (
              <ThreadList
                threads={found}
                readOn={readOn}
                rowHeight={prefs.viewMode === 'compact' ? 48 : 72}
                row={(thread) => (
                  <ThreadRow
                    thread={thread}
                    isSelected={thread.id === selectedId}
                    isTicked={selected.has(thread.id)}
                    isCompact={prefs.viewMode === 'compact'}
                    isBesideOpen={selectedId !== undefined}
                    onOpen={() => select(thread.id)}
                    onTick={(_, isRange) =>
                      selection.toggle(
                        thread.id,
                        found.map(({ id }) => id),
                        isRange,
                      )
                    }
                    commands={commands}
                  />
                )}
              />
            )}
          </QueryView>
          {ticked.length > 0 && (
            <SelectionBar
              count={ticked.length}
              onClear={clear}
              commands={[
                {
                  id: 'postara.bulk.archive',
                  label: t('bulk.archive'),
                  icon: Archive,
                  run: () => commands.archive(ticked),
                },
                {
                  id: 'postara.bulk.trash',
                  label: t('bulk.trash'),
                  icon: Trash2,
                  run: () => commands.trash(ticked),
                },
                {
                  id: 'postara.bulk.star',
                  label: t('bulk.star'),
                  icon: Star,
                  run: () => commands.star(ticked),
                },
                {
                  id: 'postara.bulk.read',
                  label: t('bulk.read'),
                  icon: MailOpen,
                  run: () => commands.act(ticked, 'mark_read'),
                },
                {
                  id: 'postara.bulk.unread',
                  label: t('bulk.unread'),
                  icon: Inbox,
                  run: () => commands.act(ticked, 'mark_unread'),
                },
              ]}
            >
              <SnoozeMenu onSnooze={(time) => commands.snooze(ticked, time)} />
              <LabelMenu threadIds={ticked.map(({ id }) => id)} applied={[]} />
            </SelectionBar>
          )}
        </section>
      )}
      {isNarrow && !selectedId && ticked.length === 0 && !composeOpen && (
        // The button in the sidebar is folded away.
        <IconButton
          variant="default"
          icon={PenLine}
          label={t('compose.mode.new')}
          onClick={() => openCompose('new')}
          className="fixed end-4 bottom-4 z-10 size-12 rounded-full shadow-lg"
        />
      )}
      {selectedId ? (
        <ThreadView
          key={selectedId}
          threadId={selectedId}
          commands={commands}
          onClose={() => select(undefined)}
          isAlone={isAlone}
        />
      ) : (
        !isAlone && (
          <div className="m-auto grid justify-items-center gap-3 text-muted-foreground">
            {t('list.chooseOne')}
            {view === 'inbox' && <InboxHealthBadge onClick={() => void open('analytics')} />}
          </div>
        )
      )}
      <ShortcutsHelpDialog open={areKeysShown} onOpenChange={setKeysShown} />
    </div>
  )
}

/**
 * Gives the samples the same three parts as useThreads does. Without readOn the list never asks
 * for more.
 */
function demoList(folder: string) {
  const threads = demoThreads(folder)
  return { threads, query: sample(threads), readOn: undefined }
}

function ThreadListEmpty({ folder, isSearch }: { folder: string; isSearch: boolean }) {
  const { t } = useMailLocale()
  // A folder that is not in the table, such as a made-up address, gets the inbox's icon.
  const icon = folders.find(({ key }) => key === folder)?.icon ?? Inbox
  // A search or filter wins over the folder: an inbox emptied by a filter says that nothing was
  // found, not that the inbox is empty.
  const kind = isSearch ? 'search' : folder === 'inbox' ? 'inbox' : 'other'
  return (
    <EmptyState
      icon={icon}
      title={t(`empty.${kind}.title`)}
      description={t(`empty.${kind}.desc`)}
    />
  )
}

/**
 * The caller draws the rows and sets their height. That height is used as it is, so a row has to
 * fit into it.
 */
interface ThreadListProps {
  threads: readonly MailThread[]
  readOn?: () => unknown
  rowHeight: number
  row: (thread: MailThread) => React.ReactNode
}

const headerHeight = 30

/** Only what is on screen is drawn: a mailbox may hold 200,000 mails. */
function ThreadList({ threads, readOn, rowHeight, row }: ThreadListProps) {
  const { t } = useMailLocale()
  const scroller = useRef<HTMLDivElement>(null)
  // Headers and threads become one flat list, so both are placed by the same index. Today's date
  // is read only when the threads change, so the groups stay as they are while scrolling.
  const items = useMemo(() => groupThreads(threads, new Date()), [threads])
  const rows = useVirtualizer({
    count: items.length,
    // Asked for through a function, because the element does not exist yet during the first
    // render.
    getScrollElement: () => scroller.current,
    // Rows are not measured after drawing, so these figures are their real heights: 30 for a
    // header, 48 or 72 for a thread.
    estimateSize: (index) => (items[index]?.type === 'header' ? headerHeight : rowHeight),
    // Keys follow the thread and not its place, so a row keeps its state when others above it come
    // or go.
    getItemKey: (index) => keyOf(items[index]!),
    overscan: 8,
  })
  const shown = rows.getVirtualItems()
  // True once fewer than twenty items follow the last one drawn: of 100 items, from index 81 on.
  // The last one drawn includes the overscan, so this comes a little before it is seen. A list of
  // up to 19 items counts as near its end from the start.
  const isNearEnd = (shown.at(-1)?.index ?? 0) > items.length - 20
  // Runs when the end comes near or when readOn changes, not at each step of scrolling.
  useEffect(() => {
    if (isNearEnd) readOn?.()
  }, [isNearEnd, readOn])
  return (
    <div ref={scroller} className="min-h-0 flex-1 overflow-y-auto">
      <div className="relative" style={{ height: rows.getTotalSize() }}>
        {shown.map(({ key, index, start, size }) => {
          const item = items[index]!
          return (
            <div
              key={key}
              className="absolute inset-x-0 top-0"
              style={{ height: size, transform: `translateY(${start}px)` }}
            >
              {item.type === 'header' ? (
                <h2 className="flex h-full items-end px-3 pb-1 font-medium text-muted-foreground text-xs">
                  {t(`group.${item.label}`)}
                </h2>
              ) : (
                row(item.thread)
              )}
            </div>
          )
        })}
      </div>
    </div>
  )
}

/**
 * Headers use their label as key, so a label may appear only once in the list and must not equal a
 * thread's id.
 */
const keyOf = (item: ThreadListItem) => (item.type === 'header' ? item.label : item.thread.id)
