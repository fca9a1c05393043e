/*
 * Offers logo candidates for one brand in a dialog, and hands the chosen one to onSave. Website
 * icons are looked up as soon as the dialog mounts, while the encyclopedia and the brand service
 * wait for their Search buttons. Each source fills its own list, so one that is slow or fails
 * leaves the others usable. A pressed candidate and a dropped file both end in save, which adds
 * the setting for cutting out white and closes the dialog once the logo is stored.
 */
import { BookOpen, Globe, type LucideIcon, Sparkles } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { Checkerboard } from '../parts/Checkerboard.tsx'
import type { BrandListEntry } from './brandList.ts'
import type { BrandLogoOverride, LogoChoice } from './brandLogos.ts'
import {
  faviconCandidates,
  type LogoCandidate,
  searchBrandfetchLogos,
  searchWikipediaLogos,
} from './findLogos.ts'

interface BrandLogoPickerProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  brand: BrandListEntry
  /**
   * May be empty, in which case the ground is drawn without a picture.
   */
  currentUrl: string
  /**
   * Undefined while the workspace has chosen nothing for this brand; the button that removes a
   * choice is then left out.
   */
  override: BrandLogoOverride | undefined
  onSave: (choice: LogoChoice) => Promise<unknown>
  onRemove: (brandName: string) => Promise<unknown>
}

/** Proposes logos for a brand from several places, and stores the one that is pressed. */
export function BrandLogoPicker({
  open,
  onOpenChange,
  brand,
  currentUrl,
  override,
  onSave,
  onRemove,
}: BrandLogoPickerProps) {
  const { currentWorkspace } = useWorkspace()
  const [quick, setQuick] = useState<LogoCandidate[]>([])
  const [articles, setArticles] = useState<LogoCandidate[]>([])
  const [fetched, setFetched] = useState<LogoCandidate[]>([])
  // Applies to whichever logo is chosen next, an uploaded one included. It starts switched off and
  // isn't read from the existing override.
  const [cutsWhite, setCutsWhite] = useState(false)
  const [isSaving, run] = useBusy()

  // Runs on mount and again when the domain changes. A failed lookup stays silent: the list
  // remains as it was, and with no candidates its section isn't drawn at all.
  useEffect(() => {
    let isWanted = true
    faviconCandidates(brand.domain).then(
      (found) => isWanted && setQuick(found),
      () => {},
    )
    // An answer that arrives after the dialog has gone, or for a former domain, is dropped instead
    // of overwriting the current list.
    return () => {
      isWanted = false
    }
  }, [brand.domain])

  // The old results go first, so that a failed search doesn't leave them looking like its answer.
  const searchArticles = async () => {
    setArticles([])
    try {
      setArticles(await searchWikipediaLogos(brand.name))
    } catch {
      toast.error('Failed to fetch Wikipedia results')
    }
  }
  // This source is searched by domain, not by name. Brands that a workspace added beyond the list
  // have an empty domain, so for them it stops here with a message and sends no request.
  const searchService = async () => {
    if (!brand.domain) {
      toast.error('No domain found for this brand')
      return
    }
    setFetched([])
    try {
      const found = await searchBrandfetchLogos(brand.domain, currentWorkspace?.id ?? '')
      setFetched(found)
      // An empty answer is told apart from a failure, since both leave the section without
      // pictures.
      if (found.length === 0) toast.info('No logos found on Brandfetch for this brand')
    } catch (error) {
      toast.error('Brandfetch fetch failed', { description: (error as Error).message })
    }
  }
  // Closes the dialog after onSave has resolved. If it rejects, the dialog stays open, so another
  // logo can be tried, and the error passes on to run.
  const save = async ({ url, source }: Pick<LogoCandidate, 'url' | 'source'>) => {
    await onSave({ brandName: brand.name, selectedUrl: url, source, cutsWhite })
    onOpenChange(false)
  }
  // Going through run sets isSaving, which disables the candidates and the file drop while a logo
  // is being stored.
  const choose = (logo: LogoCandidate) => run(() => save(logo))
  // Gives the file a temporary object URL, so that it passes through save like any candidate. A
  // drop without a file ends without saving.
  const upload = (file: File | undefined) =>
    run(async () => {
      if (!file) return
      const url = URL.createObjectURL(file)
      try {
        await save({ url, source: 'manual' })
      } finally {
        // Released after save has settled, whether it succeeded or not. Revoking it sooner could
        // take the picture away before onSave has read it, and never revoking it would hold the
        // file in memory.
        URL.revokeObjectURL(url)
      }
    })
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={`Logo of ${brand.name}`}
      size="lg"
      isLive
    >
      <DialogBody aria-busy={isSaving || undefined}>
        <div className="flex items-center gap-4">
          <Checkerboard className="size-20 rounded-lg border">
            {currentUrl && <img src={currentUrl} alt="Now" className="max-h-14 max-w-14" />}
          </Checkerboard>
          <div className="flex flex-col gap-2">
            <p className="text-muted-foreground">
              {override ? 'Chosen for this workspace' : 'The logo that comes along'}
            </p>
            <Switch
              label="Cut out a white ground"
              checked={cutsWhite}
              onCheckedChange={setCutsWhite}
            />
          </div>
        </div>
        <Candidates
          icon={Globe}
          title="From its website"
          logos={quick}
          onChoose={choose}
          isBusy={isSaving}
        />
        <Candidates
          icon={BookOpen}
          title="From the encyclopedia"
          logos={articles}
          onSearch={searchArticles}
          onChoose={choose}
          isBusy={isSaving}
        />
        <Candidates
          icon={Sparkles}
          title="From the brand service"
          logos={fetched}
          onSearch={searchService}
          onChoose={choose}
          isBusy={isSaving}
        />
        <FileDrop
          accept="image/*"
          title="Or drop a picture of your own"
          disabled={isSaving}
          onFiles={([file]) => upload(file)}
        />
      </DialogBody>
      <DialogFooter>
        {override && (
          <Button
            variant="outline"
            onClick={async () => {
              // The removal is awaited, so the dialog stays open if it fails. Where the brand has
              // no logo of its own to return to, the button speaks of removing instead.
              await onRemove(brand.name)
              onOpenChange(false)
            }}
          >
            {brand.logoUrl ? 'Back to the logo that comes along' : 'Remove this logo'}
          </Button>
        )}
      </DialogFooter>
    </Dialog>
  )
}

interface CandidatesProps {
  icon: LucideIcon
  title: string
  logos: readonly LogoCandidate[]
  isBusy: boolean
  /**
   * Left out for a list that fills by itself; its section then has no Search button.
   */
  onSearch?: () => Promise<void>
  onChoose: (logo: LogoCandidate) => void
}

function Candidates({ icon: Icon, title, logos, isBusy, onSearch, onChoose }: CandidatesProps) {
  // Addresses whose picture failed to load. They are kept across searches, so if one of three
  // candidates fails, two remain, and it stays hidden when a later search finds it again.
  const [broken, setBroken] = useState<readonly string[]>([])
  const shown = logos.filter(({ url }) => !broken.includes(url))
  // A section with a search stays visible while empty, as its button would otherwise be out of
  // reach.
  if (!onSearch && shown.length === 0) return null
  return (
    <section>
      <div className="flex min-h-8 items-center gap-2">
        <Icon aria-hidden className="size-4 text-muted-foreground" />
        <h3 className="flex-1 font-medium">{title}</h3>
        {onSearch && (
          <Button variant="outline" size="sm" onClick={onSearch}>
            Search
          </Button>
        )}
      </div>
      {shown.length > 0 && (
        <div className="mt-2 grid grid-cols-[repeat(auto-fill,6rem)] gap-2">
          {shown.map((logo) => (
            <button
              key={logo.url}
              type="button"
              disabled={isBusy}
              title={logo.label}
              onClick={() => onChoose(logo)}
              className="rounded-md border bg-card p-1.5 hover:bg-muted disabled:opacity-50"
            >
              <Checkerboard size={8} className="h-14 rounded-sm">
                <img
                  src={logo.url}
                  alt=""
                  referrerPolicy="no-referrer"
                  onError={() => setBroken((held) => [...held, logo.url])}
                  className="max-h-11 max-w-16 object-contain"
                />
              </Checkerboard>
              <span className="mt-1 block truncate text-2xs text-muted-foreground">
                {logo.label}
              </span>
            </button>
          ))}
        </div>
      )}
    </section>
  )
}
