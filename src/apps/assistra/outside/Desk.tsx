/*
 * Runs the public help desk as three views in one page: a searchable article list, a single
 * article and a form for a question. The query string holds the place, and the component keeps a
 * copy in state that must be read again after each change to the history. The list works on the
 * summaries that came with the page, while an article's full text is fetched when it opens. The
 * token from the link goes along with every request.
 */
import { ArrowLeft, MessageCircleQuestion, ThumbsUp } from 'lucide-react'
import { useEffect, useState } from 'react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { OutsideArea, OutsideLine } from '#core/outside/OutsideField.tsx'
import { OutsideForm, OutsideInput } from '#core/outside/OutsideForm.tsx'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { takeLostFocus } from '#core/outside/takeLostFocus.ts'
import { useTyped } from '#core/outside/useTyped.ts'
import { RichText } from '#core/richText/RichText.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { isEmail } from '#lib/email.ts'
import { matchesSearch } from '#lib/text.ts'
import { askSupport, type DeskPage, type ReadArticle, readArticle, reasonOf } from './askSupport.ts'

interface DeskProps {
  token: string
  page: DeskPage
}

/** What the address asks for: an article, or the form for a question. */
function placeInAddress() {
  // "?article=7" gives the id "7", and a bare "?ask" is enough for the form because only the key's
  // presence counts. With neither, the id is null and the list shows.
  const query = new URLSearchParams(location.search)
  return { articleId: query.get('article'), isAsking: query.has('ask') }
}

/** The public help desk: articles first, for whoever needs no answer of their own, and a form for all others. */
export default function Desk({ token, page }: DeskProps) {
  // The function itself is passed, not its result, so React reads the address only for the first
  // render.
  const [{ articleId, isAsking }, setPlace] = useState(placeInAddress)
  const [search, setSearch] = useState('')
  useEffect(() => {
    // The browser's back and forward buttons change the address without a new page load, so the
    // place has to be read again here.
    const follow = () => setPlace(placeInAddress())
    addEventListener('popstate', follow)
    return () => removeEventListener('popstate', follow)
  }, [])
  // Only the list calls this, so an entry marked isFromList has the list right before it in the
  // history. showList relies on that.
  const show = (place: string) => {
    // The address can be passed on, and the browser's way back leads to the list.
    history.pushState({ isFromList: true }, '', `?${place}`)
    // pushState fires no popstate event, so the listener above does not notice this change and the
    // state is set by hand.
    setPlace(placeInAddress())
    // The document stays the same between views, so without this an article could open at the
    // depth to which the list was scrolled.
    scrollTo(0, 0)
  }
  const showList = () => {
    // Going back reuses the list's own entry instead of adding another, and the popstate listener
    // then updates the place.
    if (history.state?.isFromList) return history.back()
    // Someone who came straight to an article has no list behind them, and going back would leave
    // the desk. The query is dropped from the current entry instead.
    history.replaceState(null, '', location.pathname)
    setPlace(placeInAddress())
  }
  // An article id wins over "ask" when the address has both. The key remounts the page for each
  // id, so text, failure and thanks never pass from one article to another.
  if (articleId) {
    return <ArticlePage key={articleId} token={token} id={articleId} onBack={showList} />
  }
  // A desk with no articles goes straight to the form, and without onBack the form shows no button
  // to a list that would be empty.
  if (isAsking || page.articles.length === 0) {
    return (
      <QuestionForm
        token={token}
        company={page.company}
        onBack={page.articles.length > 0 ? showList : undefined}
      />
    )
  }
  const found = page.articles.filter(({ title, excerpt, words }) =>
    matchesSearch(search, [title, excerpt, words]),
  )
  // Groups stand in the order of their first article: found articles in Billing, Setup, Billing
  // give Billing with two, then Setup with one. Articles without a category share the key '' and
  // get no heading.
  return (
    <main className="mx-auto flex min-h-dvh w-full max-w-xl flex-col gap-6 px-5 py-10">
      <header className="flex flex-col gap-4">
        <h1 className="text-balance font-semibold text-3xl tracking-tight">
          {page.company} Support
        </h1>
        <OutsideInput
          type="search"
          aria-label="Search the articles"
          placeholder="What do you need help with?"
          value={search}
          onChange={({ target }) => setSearch(target.value)}
        />
      </header>
      {[...Map.groupBy(found, ({ category }) => category ?? '')].map(([category, articles]) => (
        <section key={category}>
          {category && <h2 className="mb-2 font-medium text-muted-foreground">{category}</h2>}
          <ul className="divide-y rounded-xl border">
            {articles.map(({ id, title, excerpt }) => (
              <li key={id}>
                <button
                  type="button"
                  dir="auto"
                  onClick={() => show(`article=${id}`)}
                  className="wrap-anywhere block w-full px-4 py-3 text-left first:rounded-t-xl last:rounded-b-xl hover:bg-muted"
                >
                  <span className="block font-medium text-lg">{title}</span>
                  {excerpt && <span className="text-muted-foreground">{excerpt}</span>}
                </button>
              </li>
            ))}
          </ul>
        </section>
      ))}
      {found.length === 0 && (
        <p className="text-lg text-muted-foreground">No article says anything about that.</p>
      )}
      <OutsideButton className="mt-auto sm:mt-2 sm:self-start" onClick={() => show('ask')}>
        Ask us
      </OutsideButton>
    </main>
  )
}

interface ArticlePageProps {
  token: string
  id: string
  onBack: () => void
}

function ArticlePage({ token, id, onBack }: ArticlePageProps) {
  const [article, setArticle] = useState<ReadArticle>()
  const [failure, setFailure] = useState<string>()
  const [isThanked, setThanked] = useState(false)
  useEffect(() => {
    // Either outcome ends the skeleton, which shows only while there is neither an article nor a
    // failure.
    readArticle(token, id).then(setArticle, (error) => setFailure(reasonOf(error)))
  }, [token, id])
  // The rich document is preferred, and plain content with its line breaks kept stands in when it
  // is null. The heading's tabIndex of -1 lets a script focus it without making it a tab stop.
  return (
    <main className="mx-auto flex w-full max-w-2xl flex-col gap-5 px-5 py-8">
      <button
        type="button"
        onClick={onBack}
        className="finger-room flex w-fit items-center gap-2 text-lg text-muted-foreground hover:text-foreground"
      >
        <ArrowLeft aria-hidden className="size-5" />
        All articles
      </button>
      {failure && <Notice tone="destructive">{failure}</Notice>}
      {!article && !failure && <Skeleton className="h-64 w-full" />}
      {article && (
        <>
          <h1
            ref={takeLostFocus}
            tabIndex={-1}
            dir="auto"
            className="text-balance font-semibold text-3xl tracking-tight outline-none"
          >
            {article.title}
          </h1>
          {article.document ? (
            <RichText content={article.document} className="text-lg" />
          ) : (
            <p dir="auto" className="whitespace-pre-wrap text-lg">
              {article.content}
            </p>
          )}
          <OutsideButton
            variant="secondary"
            className="w-fit"
            disabled={isThanked}
            onClick={() => {
              // The button is thanked and disabled before the request goes out, so a second press
              // can't count twice. If the request fails, it becomes pressable again. The returned
              // article is ignored, as it is already on screen.
              setThanked(true)
              readArticle(token, id, true).catch(() => setThanked(false))
            }}
          >
            <ThumbsUp aria-hidden className="size-5" />
            {isThanked ? 'Thank you' : 'This helped me'}
          </OutsideButton>
        </>
      )}
    </main>
  )
}

/**
 * Kept outside the component, so each render passes the same starting object.
 */
const nothing = { name: '', email: '', subject: '', text: '' }

interface QuestionFormProps {
  token: string
  company: string
  onBack?: () => void
}

function QuestionForm({ token, company, onBack }: QuestionFormProps) {
  const [question, setQuestion, forget] = useTyped(token, 'question', nothing)
  const [isBusy, setBusy] = useState(false)
  const [isSent, setSent] = useState(false)
  const [failure, setFailure] = useState<string>()
  if (isSent) {
    return (
      <OutsideMessage title="We have your question">
        <p>You will hear from us at {question.email}.</p>
      </OutsideMessage>
    )
  }
  const send = async () => {
    // The browser's own check lets "ann@example" pass.
    if (!isEmail(question.email.trim())) {
      // This returns before the form turns busy, so the address can be corrected at once.
      return setFailure('Write your e-mail address like name@example.com.')
    }
    setBusy(true)
    setFailure(undefined)
    try {
      await askSupport(token, { question })
      // Reached only when the request succeeded, so a failed send does not discard what was typed.
      forget()
      setSent(true)
    } catch (error) {
      setFailure(reasonOf(error))
    }
    // Runs after success and failure alike, because the catch above swallows the error. Without it
    // a failed send would leave the form busy.
    setBusy(false)
  }
  // The key picks the field, its autofill hint and its limit: "name" allows 200 characters,
  // "email" and "subject" 300, and "subject" turns autofill off. Each change copies the whole
  // question, so the other fields keep their text.
  const line = (key: 'name' | 'email' | 'subject', label: string, type = 'text') => (
    <OutsideLine
      required
      label={label}
      type={type}
      autoComplete={key === 'subject' ? 'off' : key}
      maxLength={key === 'name' ? 200 : 300}
      value={question[key]}
      onChange={({ target }) => setQuestion({ ...question, [key]: target.value })}
    />
  )
  return (
    <OutsideForm
      icon={MessageCircleQuestion}
      title={`Ask ${company}`}
      intro="We answer by mail."
      error={failure}
      busy={isBusy}
      onSubmit={send}
    >
      {line('name', 'Your name')}
      {line('email', 'Your e-mail address', 'email')}
      {line('subject', 'What it is about')}
      <OutsideArea
        required
        label="Your question"
        maxLength={20_000}
        value={question.text}
        onChange={({ target }) => setQuestion({ ...question, text: target.value })}
      />
      <OutsideButton type="submit" busy={isBusy} className="mt-5 w-full">
        Send
      </OutsideButton>
      {onBack && (
        <OutsideButton variant="plain" className="mt-2 w-full" onClick={onBack}>
          Back to the articles
        </OutsideButton>
      )}
    </OutsideForm>
  )
}
