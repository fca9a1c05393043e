/*
 * Reads and writes a workspace's knowledge base. useKnowledgeBase lists articles joined with their
 * categories and adds the workspace id and slug when one is created. The list leaves out
 * `document`, so an editor fetches that through articleTextOf, keeps the `updated_at` that comes
 * with it, and can later hand it to isArticleAsOf to learn whether the stored article has moved
 * on.
 */
import { useQuery } from '@tanstack/react-query'
import { type NewRow, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { defineRecords } from '#core/data/records.ts'
import { slugOf } from '#lib/support/slug.ts'
import { useHelpdesk } from './desk.ts'

export type Category = Row<'assistra_kb_categories'>
/**
 * `content` stays in the type because the list query selects it; `category` is null for an article
 * that has none.
 */
export type Article = Omit<Row<'assistra_kb_articles'>, 'document' | 'content_html'> & {
  category: Pick<Category, 'id' | 'name' | 'slug' | 'icon'> | null
}

/**
 * Used here for writing; the list comes from articlesOf instead, which joins the category.
 */
const articleRecords = defineRecords({
  table: 'assistra_kb_articles',
  key: 'assistra-kb-articles',
  scope: 'workspace_id',
  order: [['updated_at', 'desc']],
  messages: {
    added: 'Article created',
    updated: 'Article updated',
    removed: 'Article deleted',
    refused: 'Failed to update article',
  },
})

/**
 * Listed articles carry their category's name, slug and icon, so a change here concerns the
 * articles table too.
 */
export const categoryRecords = defineRecords({
  table: 'assistra_kb_categories',
  key: 'assistra-kb-categories',
  scope: 'workspace_id',
  order: [['position', 'asc']],
  messages: { added: 'Category created', removed: 'Category deleted' },
  alsoChanges: ['assistra_kb_articles'],
})

/** The articles without their texts, which the editor reads one by one. */
const articlesOf = (workspaceId: string | undefined) =>
  tableQuery<Article[]>({
    key: ['assistra-kb-articles', workspaceId ?? null],
    tables: ['assistra_kb_articles', 'assistra_kb_categories'],
    enabled: Boolean(workspaceId),
    // The second order by `id` settles ties. Without it, two articles with the same `updated_at`
    // could swap places between two range requests, and one would appear twice while the other is
    // missed.
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from('assistra_kb_articles')
          .select(
            'id, workspace_id, title, slug, content, excerpt, category_id, status, visibility, author_id, tags, published_at, view_count, helpful_count, created_at, updated_at, category:assistra_kb_categories (id, name, slug, icon)',
          )
          .eq('workspace_id', workspaceId ?? '')
          .order('updated_at', { ascending: false })
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/**
 * With `staleTime: 0` a cached text counts as stale at once, so opening an article again fetches
 * it anew instead of trusting the earlier copy.
 */
export const articleTextOf = (id: string | undefined) =>
  tableQuery<Pick<Row<'assistra_kb_articles'>, 'document' | 'content' | 'updated_at'> | null>({
    key: ['assistra-kb-articles', 'text', id ?? null],
    tables: [],
    enabled: id !== undefined,
    staleTime: 0,
    read: async () => {
      const { data, error } = await supabase
        .from('assistra_kb_articles')
        .select('document, content, updated_at')
        .eq('id', id ?? '')
        .maybeSingle()
      // Supabase returns errors rather than throwing them, so this is what lets the query fail. An
      // id without a row is no error: maybeSingle gives null.
      if (error) throw error
      return data
    },
  })

/** Whether an article is still the one that somebody opened. */
export async function isArticleAsOf(id: string, updatedAt: string): Promise<boolean> {
  const rows = supabase.from('assistra_kb_articles').select('updated_at').eq('id', id)
  // Compares text, not moments: `10:00Z` and `10:00+00:00` would differ, so pass the value exactly
  // as it was read. A deleted article gives undefined and therefore false.
  return dataOf(await rows.maybeSingle())?.updated_at === updatedAt
}

type NewArticle = Omit<NewRow<'assistra_kb_articles'>, 'workspace_id' | 'slug'>

export function useKnowledgeBase() {
  const { workspaceId = '' } = useHelpdesk()
  const articleQuery = useQuery(articlesOf(workspaceId))
  const categories = categoryRecords.useList(workspaceId)
  return {
    articles: articleQuery.data ?? [],
    articleQuery,
    articlesLoading: articleQuery.isLoading,
    categories: categories.rows,
    categoriesLoading: categories.isLoading,
    // The slug is taken from the title at creation; updateArticle doesn't derive it again here.
    createArticle: (article: NewArticle) =>
      articleRecords.add({ ...article, workspace_id: workspaceId, slug: slugOf(article.title) }),
    updateArticle: articleRecords.update,
    deleteArticle: articleRecords.remove,
    // The fixed fields follow the spread, so a caller's own workspace_id, slug or position is
    // overridden.
    createCategory: ({ name, ...more }: Pick<Category, 'name'> & Partial<Category>) =>
      categoryRecords.add({
        ...more,
        workspace_id: workspaceId,
        name,
        slug: slugOf(name),
        position: categories.rows.length,
      }),
    deleteCategory: categoryRecords.remove,
  }
}
