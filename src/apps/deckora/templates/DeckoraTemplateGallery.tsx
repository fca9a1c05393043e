/*
 * Shows the templates a new deck can start from and hands the chosen one to its parent. Cards come
 * from two sources, one's own templates and the built-in list, and pass through the same category
 * filter and the same `card` function. Their pictures are real slide drawings, made only once a
 * card is near the visible area. Choosing ends in `onChoose` with a name, a theme and slide plans;
 * nothing is created here.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { fonts as knownFonts, useFonts } from '#core/fonts/fonts.ts'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useNear } from '#core/ui/useNear.ts'
import { ScaledSlide, SlideDrawing } from '../elements/SlideDrawing.tsx'
import type { SlideElement, SlidePlan } from '../model/slide.ts'
import { type DeckTheme, defaultTheme } from '../model/theme.ts'
import { useOwnTemplates } from '../records/ownTemplates.ts'
import { builtInTemplates } from './builtInTemplates.ts'
import { galleryCategories } from './categories.ts'

/**
 * The slides are readonly because a built-in template hands over its own array, which is the same
 * one at each choice. Whoever receives it has to copy before changing anything.
 */
export interface ChosenTemplate {
  name: string
  theme: DeckTheme
  slides: readonly SlidePlan[]
}

/** A plan as it is drawn: its elements need ids there, and have none yet. */
function PlanDrawing({ plan }: { plan: SlidePlan }) {
  // The position serves as id: three elements get “0”, “1” and “2”. These are unique within one
  // slide only. The memo keeps the same slide object for as long as the plan is the same.
  const slide = useMemo(
    () => ({
      background: plan.background ?? null,
      elements: plan.elements.map((element, i): SlideElement => ({ ...element, id: `${i}` })),
    }),
    [plan],
  )
  return <SlideDrawing slide={slide} />
}

/** The first slide large, and below it what follows. */
function TemplatePictures({ slides: [first, ...others] }: { slides: readonly SlidePlan[] }) {
  // Until the card comes near, the frames stand empty and no plan is drawn. The row below needs at
  // least three further slides to fill its columns: a deck of five shows the first large and the
  // next three small, and a deck of three shows only its first.
  const [place, isNear] = useNear()
  return (
    <span ref={place} className="block w-full">
      <ScaledSlide className="w-full bg-muted">
        {first && isNear && <PlanDrawing plan={first} />}
      </ScaledSlide>
      {others.length > 2 && (
        <span className="grid grid-cols-3 gap-px border-y bg-border">
          {others.slice(0, 3).map((plan, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a template's slides have an order and no names
            <ScaledSlide key={i} className="bg-muted">
              {isNear && <PlanDrawing plan={plan} />}
            </ScaledSlide>
          ))}
        </span>
      )}
    </span>
  )
}

/** Decks to begin with: an empty one, those that come with the system, and one's own. */
export function DeckoraTemplateGallery({
  onChoose,
}: {
  /**
   * For one's own template this is called only after `readSlides` has answered, so there may be a
   * delay between the press and the call. The built-in ones and the blank one call it at once.
   */
  onChoose: (template: ChosenTemplate) => void
}) {
  const [category, setCategory] = useState('all')
  const own = useOwnTemplates()
  // The drawings may use any of the known fonts, so all are asked for by name. The empty
  // dependency list keeps this one array over all renders.
  useFonts(useMemo(() => knownFonts.map(({ name }) => name), []))
  // “all” lets everything through; any other value must equal the template's category exactly. The
  // blank presentation is not filtered and stays in every category.
  const isShown = (each: { category: string }) => category === 'all' || each.category === category
  // One's own templates are keyed by id and the built-in ones by name, so two built-in templates
  // must not share a name. `onDelete` is given only for one's own. Its button lies beside the
  // large button and is placed over it, since a button may not contain another.
  const card = (
    key: string,
    name: string,
    description: string,
    slides: readonly SlidePlan[],
    onPress: () => void,
    onDelete?: () => void,
  ) => (
    <li key={key} className="relative">
      <button
        type="button"
        onClick={onPress}
        className="flex h-full w-full flex-col overflow-hidden rounded-xl border text-left hover:border-primary"
      >
        <TemplatePictures slides={slides} />
        <span className="p-3">
          <span className="block truncate font-medium">{name}</span>
          <span className="mt-0.5 line-clamp-2 text-muted-foreground text-xs">{description}</span>
        </span>
      </button>
      {onDelete && (
        <IconButton
          icon={Trash2}
          size="icon-sm"
          label={`Delete ${name}`}
          className="absolute right-1.5 bottom-1.5"
          onClick={onDelete}
        />
      )}
    </li>
  )
  return (
    <>
      <div className="flex flex-wrap gap-1">
        {galleryCategories.map(([value, label]) => (
          <button
            key={value}
            type="button"
            aria-pressed={category === value}
            onClick={() => setCategory(value)}
            className={cn(
              'rounded-full border px-3 py-1 text-xs',
              category === value && 'border-primary bg-primary-tint text-primary',
            )}
          >
            {label}
          </button>
        ))}
      </div>
      <ul className="grid grid-cols-2 gap-3 md:grid-cols-3">
        <li>
          <button
            type="button"
            onClick={() => onChoose({ name: '', theme: defaultTheme, slides: [{ elements: [] }] })}
            className="flex h-full min-h-36 w-full flex-col items-center justify-center gap-2 rounded-xl border border-dashed hover:border-primary"
          >
            <Plus aria-hidden className="size-7 text-muted-foreground" />
            Blank presentation
          </button>
        </li>
        {own.templates.filter(isShown).map(({ id, name, description, theme, slides }) =>
          card(
            id,
            name,
            description || 'Your template',
            slides,
            async () => onChoose({ name, theme, slides: await own.readSlides(id) }),
            () => void own.deleteTemplate(id),
          ),
        )}
        {builtInTemplates
          .filter(isShown)
          .map(({ name, description, theme, slides }) =>
            card(name, name, description, slides, () => onChoose({ name, theme, slides })),
          )}
      </ul>
    </>
  )
}
