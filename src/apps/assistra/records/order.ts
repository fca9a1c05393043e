/*
 * Manages a workspace's tags and its saved ticket lists. Plain changes go through the record
 * definitions, while renaming and merging tags run as database functions because tickets are
 * affected too. A saved view's filters are written as JSON, parsed when the rows are read, and
 * turned by listOf into the filters and sort that a ticket list works with.
 */
import { useMemo } from 'react'
import type { Json, Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import {
  parsed,
  readTicketFilters,
  readTicketSort,
  type TicketFilters,
} from '#lib/support/ticketList.ts'
import { useHelpdesk } from './desk.ts'

// What brings order into many tickets: tags, and lists that somebody comes back to.

export type Tag = Row<'assistra_tags'>

export const tagRecords = defineRecords({
  table: 'assistra_tags',
  key: 'assistra-tags',
  scope: 'workspace_id',
  order: [['name', 'asc']],
})

/**
 * Shared by renaming and merging. Both tables are named because either action can alter what
 * tickets show, not just the list of tags.
 */
const changeTags = (run: () => Promise<unknown>, success: string) =>
  write({ run, changes: ['assistra_tags', 'assistra_tickets'], success })

export function useHelpdeskTags() {
  const { rows, isLoading, query } = tagRecords.useList(useHelpdesk().workspaceId)
  return {
    tags: rows,
    isLoading,
    query,
    // Trims the name before storing it, so " billing " is added as "billing".
    createTag: ({ name, ...tag }: Parameters<typeof tagRecords.add>[0]) =>
      tagRecords.add({ ...tag, name: name.trim() }),
    updateTag: tagRecords.update,
    deleteTag: tagRecords.remove,
    /** Renames it on its tickets as well. */
    renameTag: (id: string, name: string) =>
      changeTags(
        () => callDatabase('assistra_rename_tag', { p_id: id, p_name: name }),
        'Tag renamed',
      ),
    // The source is given by id but the target by name, so a caller needs no id for the tag that
    // remains.
    mergeTag: ({ sourceId, targetName }: { sourceId: string; targetName: string }) =>
      changeTags(
        () =>
          callDatabase('assistra_merge_tag', { p_source_id: sourceId, p_target_name: targetName }),
        'Tags merged',
      ),
  }
}

/**
 * Descending puts true before false, so pinned views lead, and `position` orders the views within
 * each group.
 */
export const savedViews = defineRecords({
  table: 'assistra_saved_views',
  key: 'assistra-saved-views',
  scope: 'workspace_id',
  order: [
    ['is_pinned', 'desc'],
    ['position', 'asc'],
  ],
})

/**
 * `filters` is unknown on purpose: stored JSON has no guaranteed shape until listOf has read it.
 */
export type SavedView = Omit<Row<'assistra_saved_views'>, 'filters'> & { filters: unknown }

export interface NewView {
  name: string
  color: string
  is_shared: boolean
  filters: TicketFilters
  sort_by: string
}

export function useSavedTicketViews() {
  const { workspaceId } = useHelpdesk()
  const { rows, isLoading, query } = savedViews.useList(workspaceId)
  // Keeps the same array until `rows` changes, so that parsing doesn't hand out new view objects
  // on each render.
  const views = useMemo(
    () => rows.map((view): SavedView => ({ ...view, filters: parsed(view.filters) })),
    [rows],
  )
  return {
    views,
    isLoading,
    query,
    createView: ({ filters, ...view }: NewView) => {
      // createView isn't async, so this throws straight at the caller and not through a rejected
      // promise.
      if (!workspaceId) throw new Error('No workspace')
      // The new view goes last, one past the highest loaded position: 0 and 4 give 5. The -1
      // covers an empty list, where the result is 0.
      return savedViews.add({
        ...view,
        workspace_id: workspaceId,
        filters: filters as unknown as Json,
        position: Math.max(-1, ...rows.map(({ position }) => position)) + 1,
      })
    },
    updateView: savedViews.update,
    deleteView: savedViews.remove,
  }
}

/** What a saved view shows, in the list's own words. */
export const listOf = ({ filters, sort_by }: Pick<SavedView, 'filters' | 'sort_by'>) => ({
  filters: readTicketFilters(filters),
  sort: readTicketSort(sort_by),
})
