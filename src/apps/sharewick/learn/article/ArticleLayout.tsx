import { ArrowLeft, ArrowRight, Check, X } from 'lucide-react'
import {
  type CSSProperties,
  type ReactNode,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { Link } from 'react-router'
import { publicLink } from '#core/data/pageSettings.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeDay } from '#core/ui/dayText.ts'
import { toast } from '#core/ui/toast.tsx'
import { capitalize } from '#lib/text.ts'
import { countryOf, type LearnArticleEntry } from '../catalogue/articles.ts'
import { getLearnRole, roleAccent, roleAccentSoft } from '../catalogue/roles.ts'
import { findScrollContainer } from '../frame/findScrollContainer.ts'
import { learnHome } from '../frame/learnPlace.ts'
import { learnArrowNudge, learnCardSurface } from '../frame/surfaces.ts'
import { markSlug, savedKey, useSlugSet } from '../progress/slugSets.ts'
import { ArticleActionRail } from './ArticleActionRail.tsx'
import { ArticleContents } from './ArticleContents.tsx'
import { ArticleTermsList } from './ArticleTermsList.tsx'
import { type ArticleSection, addSectionAnchors, readSections } from './sectionAnchors.ts'
import { useArticleRead } from './useArticleRead.ts'
import { useFocusMode } from './useFocusMode.ts'
import { densities, useReadingDensity } from './useReadingDensity.ts'
import { useReadingPlace } from './useReadingPlace.ts'

type Neighbour = Pick<LearnArticleEntry, 'slug' | 'title' | 'minutes'>

interface ArticleLayoutProps {
  article: LearnArticleEntry
  collection?: { slug: string; title: string }
  footerNav: { prev?: Neighbour; next?: Neighbour }
  /** The text. It calls `onShown` each time it has come to the page. */
  children: (onShown: () => void) => ReactNode
}

/** Everything around the text of an article. */
export function ArticleLayout({ article, collection, footerNav, children }: ArticleLayoutProps) {
  const { slug, title, question, summary, role, level, minutes, updated } = article
  const country = countryOf(slug)
  const accent = roleAccent(role)
  const accentSoft = roleAccentSoft(role)
  const body = useRef<HTMLDivElement>(null)
  const [sections, setSections] = useState<ArticleSection[]>([])
  const [terms, setTerms] = useState<string[]>([])
  const { density, setDensity } = useReadingDensity()
  const { focus, toggle, hintPending, dismissHint } = useFocusMode()
  const { active, seen, fraction } = useReadingPlace(body, sections, focus)
  const isSaved = useSlugSet(savedKey).has(slug)
  const { isCompleted, toggleCompleted } = useArticleRead(article)
  useKeptPlace(body, focus)

  const onShown = useCallback(() => {
    const text = body.current
    if (!text) return
    setSections(readSections(text))
    const linked = [...text.querySelectorAll<HTMLElement>('[data-glossary-term]')]
    setTerms([...new Set(linked.map((term) => term.dataset.glossaryTerm ?? ''))])
    const { hash } = window.location
    if (hash) document.getElementById(hash.slice(1))?.scrollIntoView()
  }, [])
  useEffect(() => {
    if (sections.length > 0 && body.current) return addSectionAnchors(body.current)
  }, [sections])

  const address = () => publicLink(`${learnHome}/article/${slug}`)
  const copyLink = async () => {
    try {
      await navigator.clipboard.writeText(address())
      toast.success('Link copied')
    } catch {
      toast.error('The link could not be copied.')
    }
  }
  const share = async () => {
    if (!navigator.share) return copyLink()
    // Closing the platform's own dialog is no failure.
    await navigator.share({ title, url: address() }).catch(() => {})
  }

  return (
    <div
      style={
        {
          '--learn-article-accent': accent,
          '--learn-article-accent-soft': accentSoft,
        } as CSSProperties
      }
      className={cn(focus && 'fixed inset-0 z-40 overflow-y-auto bg-background px-6 pt-14 pb-24')}
    >
      <div className="@container mx-auto flex max-w-5xl justify-center gap-8">
        <article className="w-full min-w-0 max-w-[78ch]">
          <header className="mb-8 border-b pb-6">
            {collection && (
              <Link
                to={`${learnHome}/collection/${collection.slug}`}
                style={{ color: accent }}
                className="font-medium text-xs hover:underline"
              >
                {collection.title}
              </Link>
            )}
            <h1 className="mt-1 text-balance font-semibold text-[1.75rem] leading-tight tracking-tight">
              {title}
            </h1>
            <p className="mt-2 text-base text-muted-foreground">{summary}</p>
            {country && <p className="mt-2 font-medium">On law and practice in {country}</p>}
            <p className="mt-4 flex flex-wrap gap-x-2 gap-y-1 text-muted-foreground text-xs">
              <span style={{ color: `var(--learn-level-${level})` }} className="font-medium">
                {capitalize(level)}
              </span>
              <span>· For {getLearnRole(role).title.toLowerCase()}s</span>
              <span>· {minutes} min read</span>
              <span>· Updated {writeDay(updated)}</span>
            </p>
          </header>
          <p
            className="mb-5 text-balance font-medium text-lg leading-snug"
            style={{ color: accent }}
          >
            {question}
          </p>
          <div
            ref={body}
            className={cn(
              'prose-learn leading-relaxed',
              densities.find(({ value }) => value === density)?.text,
            )}
          >
            {children(onShown)}
          </div>
          <footer className="mt-12 flex flex-col gap-6">
            <Button
              variant={isCompleted ? 'outline' : 'default'}
              onClick={toggleCompleted}
              className="w-fit"
            >
              <Check aria-hidden /> {isCompleted ? 'Read. Mark as unread' : 'Mark as read'}
            </Button>
            <ArticleTermsList slugs={terms} accent={accent} accentSoft={accentSoft} />
            {!focus && <ArticleNeighbours {...footerNav} />}
          </footer>
        </article>
        {!focus && sections.length > 0 && (
          <aside className="sticky top-20 @max-[52rem]:hidden w-44 shrink-0 self-start">
            <ArticleContents sections={sections} active={active} seen={seen} accent={accent} />
          </aside>
        )}
      </div>
      {focus && hintPending && (
        <p
          role="status"
          className="fixed top-4 left-1/2 z-30 flex -translate-x-1/2 animate-appear items-center gap-2 rounded-full border bg-popover py-1 pr-1 pl-4 text-sm shadow-popover"
        >
          Press F or Escape to leave focus mode.
          <Button variant="ghost" size="icon-sm" aria-label="Got it" onClick={dismissHint}>
            <X aria-hidden />
          </Button>
        </p>
      )}
      <ArticleActionRail
        isSaved={isSaved}
        onToggleSaved={() => markSlug(savedKey, slug, !isSaved)}
        isCompleted={isCompleted}
        onToggleCompleted={toggleCompleted}
        focus={focus}
        onToggleFocus={toggle}
        onCopyLink={copyLink}
        onShare={share}
        accent={accent}
        accentSoft={accentSoft}
        minutesLeft={Math.ceil(minutes * (1 - fraction))}
        density={density}
        onDensityChange={setDensity}
      />
    </div>
  )
}

/** Focus mode scrolls in a box of its own; the reader finds the same line in it. */
function useKeptPlace(body: React.RefObject<HTMLElement | null>, focus: boolean): void {
  const passed = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another element scrolls in focus mode.
  useLayoutEffect(() => {
    const text = body.current
    const container = text && findScrollContainer(text)
    if (!text || !container) return
    const offset = () => container.getBoundingClientRect().top - text.getBoundingClientRect().top
    if (passed.current > 0) container.scrollTop += passed.current - offset()
    const remember = () => {
      passed.current = offset()
    }
    container.addEventListener('scroll', remember, { passive: true })
    return () => container.removeEventListener('scroll', remember)
  }, [body, focus])
}

function ArticleNeighbours({ prev, next }: ArticleLayoutProps['footerNav']) {
  if (!prev && !next) return null
  const card = (neighbour: Neighbour, isNext: boolean) => {
    const Arrow = isNext ? ArrowRight : ArrowLeft
    return (
      <Link
        to={`${learnHome}/article/${neighbour.slug}`}
        className={cn(
          learnCardSurface,
          'flex min-w-0 flex-1 items-center gap-3 p-4',
          isNext ? 'text-right' : 'flex-row-reverse text-left',
        )}
      >
        <span className="min-w-0 flex-1">
          <span className="block text-muted-foreground text-xs">
            {isNext ? 'Next' : 'Previous'} · {neighbour.minutes} min
          </span>
          <span className="block truncate font-medium">{neighbour.title}</span>
        </span>
        <Arrow aria-hidden className={cn('size-4 shrink-0', isNext && learnArrowNudge)} />
      </Link>
    )
  }
  return (
    <nav aria-label="More in this collection" className="flex gap-3 text-sm">
      {prev && card(prev, false)}
      {next && card(next, true)}
    </nav>
  )
}
