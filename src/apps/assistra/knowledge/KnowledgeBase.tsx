/*
 * Shows either the grid of help articles or the editor for one, as the frame's detail decides:
 * none gives the grid, "new" a blank editor, anything else is looked up as an article id. Both
 * views move by calling open with a knowledge path, so the address rather than local state decides
 * what is on screen. The grid filters the loaded articles in the browser and passes edits and
 * deletions to the functions from useKnowledgeBase.
 */
import { BookOpen, FolderCog, Plus, SearchX } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { matchesSearch } from '#lib/text.ts'
import { confirmDelete } from '../parts/confirmDelete.ts'
import { useHelpdesk } from '../records/desk.ts'
import { type Article, useKnowledgeBase } from '../records/knowledge.ts'
import { ArticleCard } from './ArticleCard.tsx'
import { ArticleEditor } from './ArticleEditor.tsx'
import { CategoryDialog } from './CategoryDialog.tsx'

/** The workspace's help articles; the one that is open takes their place. */
export default function KnowledgeBase() {
  const { detail, open } = useFrame()
  const { articles, articleQuery } = useKnowledgeBase()
  const leave = () => open('knowledge')
  if (!detail) return <ArticleGrid onOpen={(id) => open(`knowledge/${id}`)} />
  // This is tested before the lookup below, so "new" is never searched for among the article ids.
  if (detail === 'new') return <ArticleEditor key="new" onLeave={leave} />
  // Data stays unset until the query has some, and only then are the articles passed on. Without
  // that condition a list that is still loading could be taken for one that lacks this article.
  return (
    <QueryView
      query={{ ...articleQuery, data: articleQuery.data && articles }}
      failure="The article could not be loaded."
    >
      {(all) => {
        const article = all.find(({ id }) => id === detail)
        // Keying by id gives each article its own editor, so state held for one does not carry
        // over to the next. An id that matches nothing, such as that of a deleted article, ends in
        // the message with a way back.
        return article ? (
          <ArticleEditor key={detail} article={article} onLeave={leave} />
        ) : (
          <EmptyState
            icon={SearchX}
            title="This article is no longer there"
            actionLabel="Back to the articles"
            onAction={leave}
          />
        )
      }}
    </QueryView>
  )
}

function ArticleGrid({ onOpen }: { onOpen: (id: string) => void }) {
  const { canEdit } = useHelpdesk()
  const { articles, articleQuery, categories, updateArticle, deleteArticle } = useKnowledgeBase()
  // The search and both filters live in this component, so they start afresh when the grid returns
  // after an article was open.
  const [search, setSearch] = useState('')
  const [status, setStatus] = useState('all')
  const [category, setCategory] = useState('all')
  const [areCategoriesOpen, setCategoriesOpen] = useState(false)
  // One command object serves the command registration, the toolbar button and the empty state, so
  // label, icon and permission agree in all three.
  const add: Command = {
    id: 'article.add',
    label: 'New article',
    icon: Plus,
    available: canEdit,
    run: () => onOpen('new'),
  }
  useCommands([add])

  // An article must pass all three tests. With status "draft" and category "all", a published
  // article fails the first test, while a draft goes on to the text search over title, excerpt,
  // content and tags.
  const shown = articles.filter(
    (article) =>
      (status === 'all' || article.status === status) &&
      (category === 'all' || article.category_id === category) &&
      matchesSearch(search, [article.title, article.excerpt, article.content, ...article.tags]),
  )
  // Nothing is deleted unless the confirmation resolves to a truthy answer.
  const remove = async ({ id, title }: Article) => {
    const agreed = await confirmDelete(title, 'Links to it stop working.')
    if (agreed) await deleteArticle(id)
  }
  // The empty view looks at the unfiltered articles: 12 articles with none matching give "No
  // article found", while 0 articles give the invitation to write one. Publishing stamps the
  // current time in published_at, and unpublishing changes the status alone.
  return (
    <>
      <Toolbar>
        <SearchField label="Search articles" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Status"
          className="w-36"
          value={status}
          onValueChange={setStatus}
          options={[
            { value: 'all', label: 'Any status' },
            { value: 'published', label: 'Published' },
            { value: 'draft', label: 'Drafts' },
          ]}
        />
        <Select
          aria-label="Category"
          className="w-44"
          value={category}
          onValueChange={setCategory}
          options={[
            { value: 'all', label: 'Any category' },
            ...categories.map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
        {canEdit && (
          <div className="ml-auto flex gap-2">
            <Button variant="outline" onClick={() => setCategoriesOpen(true)}>
              <FolderCog aria-hidden />
              Categories
            </Button>
            <CommandButton command={add} variant="default" />
          </div>
        )}
      </Toolbar>
      <QueryView
        query={{ ...articleQuery, data: articleQuery.data && shown }}
        failure="The articles could not be loaded."
        empty={
          articles.length > 0 ? (
            <EmptyState icon={SearchX} title="No article found" />
          ) : (
            <EmptyState
              isSecondOffer
              icon={BookOpen}
              title="No articles yet"
              description="Write down what many ask. Published articles stand beside the form that customers write to you with."
              command={canEdit && add}
            />
          )
        }
      >
        {(list) => (
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-3">
            {list.map((article) => (
              <li key={article.id} className="animate-appear">
                <ArticleCard
                  article={article}
                  canEdit={canEdit}
                  onOpen={() => onOpen(article.id)}
                  onPublish={() =>
                    updateArticle({
                      id: article.id,
                      status: 'published',
                      published_at: new Date().toISOString(),
                    })
                  }
                  onUnpublish={() => updateArticle({ id: article.id, status: 'draft' })}
                  onDelete={() => remove(article)}
                />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {areCategoriesOpen && <CategoryDialog onClose={() => setCategoriesOpen(false)} />}
    </>
  )
}
