import { ArrowRight, Award, Calculator, Check, X } from 'lucide-react'
import { Link } from 'react-router'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Icon } from '#core/ui/icon.ts'
import { plural } from '#lib/text.ts'
import type { LearnArticleEntry, LearnCollectionEntry } from '../catalogue/articles.ts'
import type { CalculatorEntry } from '../catalogue/calculators.ts'
import type { LearnCurriculumEntry } from '../catalogue/courses.ts'
import { type LearnRoleEntry, roleAccent, roleAccentSoft } from '../catalogue/roles.ts'
import { learnHome } from '../frame/learnPlace.ts'
import { ThinBar } from '../frame/ProgressRing.tsx'
import { roleIcon } from '../frame/roleIcon.ts'
import { learnArrowNudge, learnCardSurface } from '../frame/surfaces.ts'

interface HubSectionHeadingProps {
  eyebrow: string
  title: string
  subtitle?: string
}

export const HubSectionHeading = ({ eyebrow, title, subtitle }: HubSectionHeadingProps) => (
  <div>
    <p className="font-medium text-2xs text-muted-foreground uppercase tracking-wide">{eyebrow}</p>
    <h2 className="font-semibold text-lg tracking-tight">{title}</h2>
    {subtitle && <p className="text-muted-foreground">{subtitle}</p>}
  </div>
)

export const HubProgressBar = ({ fraction }: { fraction: number }) => (
  <ThinBar fraction={fraction} className="h-1.5" />
)

export const HubPlaceholder = ({ icon: Icon, label }: { icon: Icon; label: string }) => (
  <p className="flex items-center gap-2 rounded-lg border border-dashed px-4 py-3 text-muted-foreground">
    <Icon aria-hidden className="size-4" /> {label}
  </p>
)

/** How many of an entry's articles are read. */
const doneOf = (slugs: readonly string[], completed: ReadonlySet<string>) =>
  slugs.filter((slug) => completed.has(slug)).length

interface CourseCardProps {
  course: LearnCurriculumEntry
  completed: ReadonlySet<string>
}

export function CourseCard({ course, completed }: CourseCardProps) {
  const { slug, title, summary, role, lessonSlugs } = course
  const total = lessonSlugs.length
  const done = doneOf(lessonSlugs, completed)
  return (
    <Link
      to={`${learnHome}/curriculum/${slug}`}
      className={cn(learnCardSurface, 'flex flex-col gap-1 p-4')}
    >
      <span className="flex h-5 items-center justify-between gap-2 text-muted-foreground text-xs">
        Course · {plural(total, 'lesson')}
        {total > 0 && done === total && (
          <span role="img" aria-label="Course complete — certificate available">
            <Badge tone="success">
              <Award aria-hidden className="size-3" /> Certified
            </Badge>
          </span>
        )}
      </span>
      <span className="font-medium text-base">{title}</span>
      <span className="text-muted-foreground">{summary}</span>
      {done > 0 && done < total && (
        <span className="mt-2 flex items-center gap-3 text-muted-foreground text-xs tabular-nums">
          <ThinBar
            fraction={Math.round((done / total) * 100) / 100}
            accent={roleAccent(role)}
            label={`${done} of ${total} lessons complete`}
            className="flex-1"
          />
          {done} of {total} done
        </span>
      )}
    </Link>
  )
}

export function PathCard({ path }: { path: LearnRoleEntry }) {
  const Icon = roleIcon(path.icon)
  return (
    <Link
      to={`${learnHome}/path/${path.role}`}
      className={cn(learnCardSurface, 'flex flex-col gap-1 overflow-hidden p-4')}
    >
      <span
        aria-hidden
        style={{ background: path.accent }}
        className="absolute inset-x-0 top-0 h-0.5 origin-left scale-x-0 transition-transform duration-300 group-hover/card:scale-x-100"
      />
      <span
        style={{ color: path.accent, background: roleAccentSoft(path.role) }}
        className="mb-2 grid size-8 place-items-center rounded-md"
      >
        <Icon aria-hidden className="size-4" />
      </span>
      <span className="font-medium text-base">{path.title}</span>
      <span className="flex-1 text-muted-foreground">{path.pitch}</span>
      <span
        style={{ color: path.accent }}
        className="mt-2 flex items-center gap-1 font-medium text-xs"
      >
        Start path <ArrowRight aria-hidden className={cn('size-3.5', learnArrowNudge)} />
      </span>
    </Link>
  )
}

interface CollectionGroupProps {
  label: string
  collections: readonly LearnCollectionEntry[]
  completed: ReadonlySet<string>
}

export function CollectionGroup({ label, collections, completed }: CollectionGroupProps) {
  if (collections.length === 0) return null
  return (
    <section aria-label={label} className="flex flex-col gap-2.5">
      <h3 className="font-medium">{label}</h3>
      <div className="grid @2xl:grid-cols-2 @4xl:grid-cols-3 gap-3">
        {collections.map(({ slug, title, summary, role, articleSlugs }) => {
          const total = articleSlugs.length
          const read = doneOf(articleSlugs, completed)
          return (
            <Link
              key={slug}
              to={`${learnHome}/collection/${slug}`}
              className={cn(learnCardSurface, 'flex flex-col gap-0.5 p-4')}
            >
              <span className="font-medium">{title}</span>
              <span className="line-clamp-2 flex-1 text-muted-foreground">{summary}</span>
              <span className="mt-2 text-muted-foreground text-xs tabular-nums">
                {read > 0 ? `${read} of ${total} read` : plural(total, 'article')}
              </span>
              {read > 0 && (
                <ThinBar fraction={read / total} accent={roleAccent(role)} className="mt-1" />
              )}
            </Link>
          )
        })}
      </div>
    </section>
  )
}

interface ArticleGroupProps {
  icon: Icon
  label: string
  hint?: string
  articles: readonly LearnArticleEntry[]
  onRemove?: (slug: string) => void
  removeLabel?: string
  tone?: 'default' | 'completed'
}

export function ArticleGroup(props: ArticleGroupProps) {
  const { icon: Icon, label, hint, articles, onRemove, removeLabel = 'Remove', tone } = props
  const isDone = tone === 'completed'
  return (
    <section aria-label={label} className="flex flex-col gap-2.5">
      <h3 className="flex items-center gap-2 font-medium">
        <Icon
          aria-hidden
          className={cn(
            'size-4',
            isDone ? 'text-(--learn-level-beginner)' : 'text-muted-foreground',
          )}
        />
        {label}
        {hint && <span className="font-normal text-muted-foreground max-md:hidden">· {hint}</span>}
      </h3>
      <div className="grid @2xl:grid-cols-2 @4xl:grid-cols-3 gap-3">
        {articles.map(({ slug, title, summary, minutes }) => (
          <div key={slug} className="group/item relative flex">
            <Link
              to={`${learnHome}/article/${slug}`}
              aria-label={`${title} — ${minutes} min read`}
              className={cn(
                learnCardSurface,
                'flex flex-1 flex-col gap-0.5 p-4',
                isDone && 'border-(--learn-level-beginner)/30',
              )}
            >
              <span className="flex gap-2 text-muted-foreground text-xs">
                {minutes} min read
                {isDone && (
                  <span className="flex items-center gap-0.5 text-(--learn-level-beginner)">
                    <Check aria-hidden className="size-3" /> Done
                  </span>
                )}
              </span>
              <span className="line-clamp-2 font-medium">{title}</span>
              {summary && <span className="line-clamp-2 text-muted-foreground">{summary}</span>}
            </Link>
            {onRemove && (
              <button
                type="button"
                aria-label={removeLabel}
                title={removeLabel}
                onClick={() => onRemove(slug)}
                className="absolute top-2 right-2 grid size-6 place-items-center rounded-md text-muted-foreground not-group-hover/item:out-of-sight transition-opacity hover:bg-accent hover:text-foreground"
              >
                <X aria-hidden className="size-3.5" />
              </button>
            )}
          </div>
        ))}
      </div>
    </section>
  )
}

/** A calculator on any page that offers one. */
export const CalculatorCard = ({ calculator }: { calculator: CalculatorEntry }) => (
  <Link
    to={`${learnHome}/calculator/${calculator.slug}`}
    className={cn(learnCardSurface, 'flex items-start gap-3 p-3.5')}
  >
    <Calculator aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
    <span className="min-w-0">
      <span className="block font-medium">{calculator.title}</span>
      <span className="line-clamp-2 text-muted-foreground">{calculator.summary}</span>
    </span>
  </Link>
)
