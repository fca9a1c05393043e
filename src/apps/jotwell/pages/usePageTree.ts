import { useQuery } from '@tanstack/react-query'
import { useEffect, useMemo } from 'react'
import { type NewRow, type RowChange, supabase } from '#core/data/client.ts'
import { type BackendError, dataOf, toBackendError } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, refreshTables, tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { toast } from '#core/ui/toast.tsx'
import {
  byPosition,
  movePages,
  type Page,
  planMove,
  type Space,
  spaceOf,
  spreadsheetPage,
  withDescendants,
} from './pageTree.ts'

type Field = 'title' | 'description'
interface NewPageOptions {
  space?: Space
  sidebar_section?: string
}

type NewPage = Pick<NewRow<'pages'>, 'id' | 'title' | 'icon' | 'content_tiptap' | 'parent_id'>

// Without the documents, which would be all that the workspace ever wrote.
const columns =
  'id, workspace_id, parent_id, title, icon, description, position, created_by, space, sidebar_section, deleted_at, deleted_by, archived_at, is_favorite, favorite_position, is_database_row, created_at, updated_at, cover_url, content_revision, private_to'

/** What is being typed in a field, which no row that arrives meanwhile replaces. */
const typing = new Map<Field, { pageId: string; changes: Partial<Page> }>()

function withTyping(page: Page): Page {
  const own = [...typing.values()].filter(({ pageId }) => pageId === page.id)
  return own.length > 0 ? Object.assign({ ...page }, ...own.map(({ changes }) => changes)) : page
}

const readPages = async (
  workspaceId: string | undefined,
  isTrashed: boolean,
  signal: AbortSignal,
) => {
  const pages = await readAll<Page>((from, to) => {
    const query = supabase
      .from('pages')
      .select(columns)
      .eq('workspace_id', workspaceId ?? '')
      .eq('is_database_row', false)
      .neq('title', spreadsheetPage)
    return (isTrashed ? query.not('deleted_at', 'is', null) : query.is('deleted_at', null))
      .order('position')
      .order('id')
      .range(from, to)
      .abortSignal(signal)
  })
  return pages.map(withTyping)
}

export const pageList = (workspaceId: string | undefined) =>
  tableQuery<Page[]>({
    key: ['pages', workspaceId ?? null],
    tables: ['pages'],
    isKept: true,
    enabled: Boolean(workspaceId),
    read: (signal) => readPages(workspaceId, false, signal),
  })

/** A page that the tree leaves out: that of a table's row, or one in another workspace. */
export const unlistedPage = (pageId: string | undefined) =>
  tableQuery<Page | null>({
    key: ['unlisted-page', pageId ?? null],
    tables: ['pages'],
    isKept: true,
    enabled: Boolean(pageId),
    read: async (signal) => {
      const query = supabase
        .from('pages')
        .select(columns)
        .eq('id', pageId ?? '')
        .abortSignal(signal)
        .maybeSingle()
      return dataOf(await query) as Page | null
    },
  })

export const trashedPages = (workspaceId: string | undefined) =>
  tableQuery<Page[]>({
    key: ['trashed-pages', workspaceId ?? null],
    tables: ['pages'],
    enabled: Boolean(workspaceId),
    read: (signal) => readPages(workspaceId, true, signal),
  })

/**
 * Follows other people's changes row by row: each pause in someone's typing is one, and the list of a
 * large workspace is too long to be read again for that.
 */
export function useLivePages(workspaceId: string | undefined): void {
  useEffect(() => {
    if (!workspaceId) return
    const { queryKey } = pageList(workspaceId)
    const take = (page: Page) => {
      if (page.is_database_row) {
        queryClient.setQueryData<Page | null>(unlistedPage(page.id).queryKey, (held) =>
          held ? withTyping(page) : held,
        )
        return
      }
      const isListed = !page.deleted_at && page.title !== spreadsheetPage
      queryClient.setQueryData<Page[]>(queryKey, (pages) => {
        const others = pages?.filter(({ id }) => id !== page.id)
        return others && (isListed ? [...others, withTyping(page)].sort(byPosition) : others)
      })
      if (page.deleted_at) void queryClient.invalidateQueries(trashedPages(workspaceId))
    }
    let isBack = false
    const live = supabase
      .channel(`jotwell-pages-${workspaceId}`)
      .on<Page>(
        'postgres_changes',
        {
          event: '*',
          schema: 'public',
          table: 'pages',
          filter: `workspace_id=eq.${workspaceId}`,
          select: columns.split(', '),
        },
        (change) => (change.eventType === 'DELETE' ? void refresh() : take(change.new)),
      )
      .subscribe((status) => {
        if (status !== 'SUBSCRIBED') return
        // What happened while the connection was lost was told to nobody.
        if (isBack) void refresh()
        isBack = true
      })
    return () => {
      void supabase.removeChannel(live)
    }
  }, [workspaceId])
}

const none: Page[] = []

/** The pages of a workspace and what can be done to them. */
export function usePageTree(workspaceId: string | undefined) {
  const { user } = useAuth()
  const userId = user?.id
  const query = useQuery(pageList(workspaceId))
  const operations = useMemo(() => pageOperations(workspaceId, userId), [workspaceId, userId])
  return { pages: query.data ?? none, query, ...operations }
}

export type PageTree = ReturnType<typeof usePageTree>

const refresh = () => refreshTables(['pages'])
const isDenied = ({ code, message }: BackendError) =>
  code === '42501' || message.includes('row-level security')

/** Logs a failure, reads the true state again and tells the user. */
function fail(tag: string, cause: unknown, tell?: (error: BackendError) => string): BackendError {
  const error = toBackendError(cause)
  console.error(tag, cause)
  void refresh()
  // One that is tried again replaces what it said before.
  if (tell) toast.error(tell(error), { id: tag })
  return error
}

function pageOperations(workspaceId: string | undefined, userId: string | undefined) {
  const key = pageList(workspaceId).queryKey
  const listed = () => queryClient.getQueryData<Page[]>(key) ?? none
  const change = (update: (pages: Page[]) => Page[]) => {
    // An answer that is on its way would show the state before.
    void queryClient.cancelQueries({ queryKey: key })
    queryClient.setQueryData<Page[]>(key, (pages) => pages && update(pages))
  }
  const changePage = (pageId: string, changes: Partial<Page>) =>
    change((pages) =>
      pages.map((page) => (page.id === pageId ? withTyping({ ...page, ...changes }) : page)),
    )
  /** Changes a page, which takes all that lies below it along into the trash or the archive. */
  const store = async (pageId: string, changes: RowChange<'pages'>) => {
    const changed = dataOf(
      await supabase.from('pages').update(changes).eq('id', pageId).select('id'),
    )
    if (!changed?.length) {
      throw toBackendError({ code: '42501', message: 'You can’t change this page.' })
    }
  }
  const nextFavorite = () => {
    const favorites = listed().filter(({ is_favorite }) => is_favorite)
    return Math.max(0, ...favorites.map(({ favorite_position }) => favorite_position ?? 0)) + 1
  }

  /** Rows for new pages, below a page or at the top, after those that are there. */
  function newRows(
    pages: readonly NewPage[],
    parentId: string | null,
    options: NewPageOptions = {},
  ): NewRow<'pages'>[] {
    const siblings = listed().filter(({ parent_id }) => parent_id === parentId)
    const parent = listed().find(({ id }) => id === parentId)
    const space = options.space ?? (parent ? spaceOf(parent) : 'workspace')
    const section = options.sidebar_section ?? (space === 'private' ? 'private' : undefined)
    const last = siblings.reduce((most, { position }) => Math.max(most, position), 0)
    return pages.map((page, index) => ({
      ...page,
      workspace_id: workspaceId!,
      parent_id: page.parent_id ?? parentId,
      position: last + 1 + index,
      created_by: userId,
      space,
      ...(section && { sidebar_section: section }),
    }))
  }

  /** Makes many pages at once, some perhaps below others of them. False where that failed, which is said. */
  async function createPages(pages: readonly NewPage[], parentId: string | null): Promise<boolean> {
    if (!workspaceId || !userId) return false
    try {
      const rows = newRows(pages, parentId)
      const made = dataOf(await supabase.from('pages').insert(rows).select(columns)) as Page[]
      const ids = new Set(made.map(({ id }) => id))
      change((held) => [...held.filter(({ id }) => !ids.has(id)), ...made])
      return true
    } catch (error) {
      fail('Error creating pages:', error, () => 'Failed to create pages')
      return false
    }
  }

  async function createPage(
    title = 'Untitled',
    parentId: string | null = null,
    icon?: string | null,
    options: NewPageOptions = {},
  ): Promise<Page | null> {
    if (!workspaceId || !userId) return null
    const [row] = newRows([{ title, icon }], parentId, options)
    try {
      const page = dataOf(
        await supabase.from('pages').insert(row!).select(columns).single(),
      ) as Page
      change((pages) => (pages.some(({ id }) => id === page.id) ? pages : [...pages, page]))
      return page
    } catch (error) {
      fail('Error creating page:', error, () => 'Failed to create page')
      return null
    }
  }

  async function updatePage(
    pageId: string,
    changes: RowChange<'pages'>,
  ): Promise<{ error: BackendError | null }> {
    changePage(pageId, { ...(changes as Partial<Page>), updated_at: new Date().toISOString() })
    try {
      const { data, error } = await supabase
        .from('pages')
        .update(changes)
        .eq('id', pageId)
        .select(columns)
        .single()
      if (error) throw error
      changePage(pageId, data as Page)
      return { error: null }
    } catch (cause) {
      const error = fail('Error updating page:', cause, (failure) => {
        if (isDenied(failure)) return "Permission denied: You don't have access to edit this page"
        return failure.code === 'PGRST116'
          ? 'Page not found or has been deleted'
          : 'Failed to save page changes'
      })
      return { error }
    }
  }

  async function deletePage(pageId: string): Promise<boolean> {
    const ids = withDescendants(listed(), [pageId])
    change((pages) => pages.filter(({ id }) => !ids.includes(id)))
    const { data, error } = await supabase.auth.getSession()
    if (!data.session) {
      fail('Session error:', error, () => 'Please sign in again to continue')
      return false
    }
    try {
      await store(pageId, { deleted_at: new Date().toISOString() })
    } catch (cause) {
      fail('Error deleting page:', cause, (failure) =>
        isDenied(failure)
          ? 'Permission denied: Cannot move this page to trash'
          : 'Failed to move page to trash',
      )
      return false
    }
    const below = ids.length - 1
    toast.success(
      below === 0
        ? 'Page moved to trash'
        : `Page and ${below} subpage${below > 1 ? 's' : ''} moved to trash`,
    )
    return true
  }

  async function archivePage(pageId: string): Promise<void> {
    const ids = withDescendants(listed(), [pageId])
    const archived_at = new Date().toISOString()
    change((pages) =>
      pages.map((page) => (ids.includes(page.id) ? { ...page, archived_at } : page)),
    )
    try {
      await store(pageId, { archived_at })
      toast.success(ids.length > 1 ? 'Page and subpages archived' : 'Page archived')
    } catch (error) {
      fail('Error archiving page:', error, () => 'Failed to archive page')
    }
  }

  async function toggleFavorite(pageId: string): Promise<void> {
    const page = listed().find(({ id }) => id === pageId)
    if (!page) {
      toast.error('Page not found')
      return
    }
    const is_favorite = !page.is_favorite
    const changes = { is_favorite, favorite_position: is_favorite ? nextFavorite() : null }
    changePage(pageId, changes)
    try {
      await store(pageId, changes)
      if (is_favorite) toast.success('Added to favorites', { icon: '⭐' })
      else toast.success('Removed from favorites', { icon: '✓' })
    } catch (error) {
      fail('[toggleFavorite]', error, () => 'Failed to update favorites')
    }
  }

  async function movePage(
    activeId: string,
    overId: string,
    newParentId?: string | null,
  ): Promise<void> {
    const move = planMove(listed(), activeId, overId, newParentId)
    if (move) await place(activeId, move.parentId, move.space, move.order)
  }

  /** Puts a page last at the top of a space, where there may be no page yet to drop it on. */
  async function movePageToSpace(pageId: string, space: Space): Promise<void> {
    const order = listed()
      .filter((page) => !page.parent_id && spaceOf(page) === space && !page.archived_at)
      .map(({ id }) => id)
    const error = await place(pageId, null, space, [...order.filter((id) => id !== pageId), pageId])
    if (error) toast.error('Failed to move page', { description: error.message })
  }

  async function place(pageId: string, parentId: string | null, space: Space, order: string[]) {
    change((pages) => movePages(pages, pageId, { parentId, space, order }))
    try {
      await callDatabase('move_page', {
        p_page_id: pageId,
        // The generated types don't know that a parameter may be null.
        p_parent_id: parentId as string,
        p_space: space,
        p_order: order,
      })
      void refresh()
      return undefined
    } catch (error) {
      return fail('Error moving page:', error)
    }
  }

  return {
    createPage,
    createPages,
    updatePage,
    /** Changes the cached row only, for what is typed and not saved yet. */
    updatePageLocal(pageId: string, changes: Partial<Page>) {
      for (const [field, mark] of typing) {
        if (mark.pageId === pageId && field in changes) mark.changes = { [field]: changes[field] }
      }
      changePage(pageId, changes)
    },
    /** From now on no row that arrives replaces what is typed in this field. */
    setActivelyEditing(pageId: string, field: Field) {
      if (typing.get(field)?.pageId !== pageId) typing.set(field, { pageId, changes: {} })
    },
    clearActiveEditing: (field: Field) => void typing.delete(field),
    deletePage,
    archivePage,
    toggleFavorite,
    movePage,
    movePageToSpace,
  }
}
