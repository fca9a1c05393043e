/*
 * Fetches and stores logos for many brands in a row, reporting progress and stopping between
 * brands when asked. Three of the runs differ only in their brands, their way of finding a logo
 * and their texts, and share one loop that saves through the saveOverride of the place they are
 * given. The fourth copies the default logos into several workspaces at once and writes files and
 * rows itself, so it also refreshes the table itself. Runs that overwrite chosen logos ask for
 * consent before anything is fetched.
 */
import { logoFileOf } from '#core/apps/providers/knownLogos.ts'
import { refreshTables } from '#core/data/queries.ts'
import { readPicture } from '#core/files/readPicture.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { toast } from '#core/ui/toast.tsx'
import { plural } from '#lib/text.ts'
import { type BrandListEntry, brandList } from './brandList.ts'
import { type LogoChoice, storeRow } from './brandLogos.ts'
import { fetchLogoServiceLogo, findBestLogo } from './findLogos.ts'
import { cleanLogo, fileNameFor, type LogoFile, storeBrandLogo } from './storeBrandLogo.ts'

/**
 * After each finished step, done equals success plus errors. A step is one brand, or one brand in
 * one workspace when the defaults are saved everywhere.
 */
export interface BulkLogoProgress {
  total: number
  done: number
  success: number
  errors: number
  currentBrand: string
  mode?: 'analyze' | 'logodev' | 'missing'
}

export interface RunPlace {
  workspaceId: string | undefined
  userId: string | undefined
  /** Whether the workspace has a logo of its own for a brand, as of now: colleagues choose during a run, too. */
  isChosen: (brandName: string) => boolean
  saveOverride: (choice: LogoChoice) => Promise<unknown>
  /**
   * Gets undefined once the run is over, cancelled or not.
   */
  onProgress: (progress: BulkLogoProgress | undefined) => void
  /** Read before each brand. */
  isCancelled: () => boolean
}

/** The name of the logo service in what people read. */
export const logoServiceName = 'Logo.dev'

/**
 * With nothing to replace it agrees at once and no dialog opens.
 */
const mayReplace = async (count: number): Promise<boolean> =>
  count === 0 ||
  (await confirm({
    title: `Replace ${plural(count, 'chosen logo')}?`,
    description: 'Each gets the logo that is found now. What was chosen before is not kept.',
    confirmLabel: 'Replace',
  }))

interface Run {
  brands: readonly BrandListEntry[]
  mode?: BulkLogoProgress['mode']
  /** Leaves alone what somebody has chosen. */
  isForMissing?: boolean
  /**
   * May reject or give undefined. Both count as nothing found, and the bundled logo is tried next.
   */
  find: (brand: BrandListEntry) => ReturnType<typeof findBestLogo>
  done: (stored: number, skipped: number) => string
  cancelled: (stored: number) => string
}

/** One brand after the other. What counts is what was stored. */
async function runBrands(
  place: RunPlace,
  { brands, mode, isForMissing, find, done, cancelled }: Run,
) {
  /** Whether a logo that was found could also be fetched and stored. */
  const isSaved = async ({ name }: BrandListEntry, logo: Awaited<ReturnType<Run['find']>>) =>
    logo !== undefined &&
    !(isForMissing && place.isChosen(name)) &&
    place.saveOverride({ brandName: name, selectedUrl: logo.url, source: logo.source }).then(
      () => true,
      () => false,
    )
  // One object is changed in place through the whole run, so each report hands out a copy that
  // later steps can't alter.
  const progress: BulkLogoProgress = {
    total: brands.length,
    done: 0,
    success: 0,
    errors: 0,
    currentBrand: brands[0]?.name ?? '',
    ...(mode && { mode }),
  }
  let wasCancelled = false
  for (const brand of brands) {
    // Asked only between brands: one that has begun is finished and counted before the run stops.
    wasCancelled = place.isCancelled()
    if (wasCancelled) break
    progress.currentBrand = brand.name
    place.onProgress({ ...progress })
    const found = await find(brand).catch(() => undefined)
    const file = logoFileOf(brand.name)
    // The bundled logo is tried when nothing was found and also when the found one could not be
    // saved. Both attempts ask isChosen again in a run for missing logos, so a brand that a
    // colleague chose meanwhile is left alone and counted under errors, which the closing message
    // calls skipped.
    const isStored =
      (await isSaved(brand, found)) ||
      // Without a network, the logo that comes along serves.
      (await isSaved(brand, file ? { url: file, source: 'google' } : undefined))
    if (isStored) progress.success += 1
    else progress.errors += 1
    progress.done += 1
    place.onProgress({ ...progress })
  }
  place.onProgress(undefined)
  if (wasCancelled) toast.info(cancelled(progress.success))
  else toast.success(done(progress.success, progress.errors))
}

const hasPlace = ({ workspaceId }: RunPlace): boolean => {
  if (!workspaceId) toast.error('No workspace selected')
  return Boolean(workspaceId)
}

export async function fillMissingLogos(place: RunPlace): Promise<void> {
  if (!hasPlace(place)) return
  // This takes the state at the start. Since choices can change while the run goes on,
  // isForMissing has each brand checked again just before it is saved.
  const brands = brandList.filter(({ name }) => !place.isChosen(name))
  if (brands.length === 0) {
    toast.success('All brands already have logos!')
    return
  }
  await runBrands(place, {
    brands,
    isForMissing: true,
    find: ({ name, domain }) => findBestLogo(name, domain, place.workspaceId!),
    done: (stored, skipped) => `Bulk fetch complete: ${stored} saved, ${skipped} skipped`,
    cancelled: (stored) => `Fetch cancelled — saved ${stored} logos`,
  })
}

const countChosen = ({ isChosen }: RunPlace): number =>
  brandList.filter(({ name }) => isChosen(name)).length

export async function analyseAllLogos(place: RunPlace): Promise<void> {
  // The order matters: without a workspace the question about replacing is never asked.
  if (!hasPlace(place) || !(await mayReplace(countChosen(place)))) return
  await runBrands(place, {
    brands: brandList,
    mode: 'analyze',
    find: ({ name, domain }) => findBestLogo(name, domain, place.workspaceId!),
    done: (stored, skipped) => `Analysis complete: ${stored} best logos saved, ${skipped} skipped`,
    cancelled: (stored) => `Analysis cancelled — updated ${stored} logos`,
  })
}

export async function refetchFromLogoService(place: RunPlace): Promise<void> {
  if (!hasPlace(place) || !(await mayReplace(countChosen(place)))) return
  await runBrands(place, {
    brands: brandList,
    mode: 'logodev',
    // Needs only the domain. A brand without one finds nothing here and gets its bundled logo, if
    // there is one.
    find: ({ domain }) => fetchLogoServiceLogo(domain),
    done: (stored) => `${logoServiceName} re-fetch complete: ${stored} updated`,
    cancelled: (stored) => `Re-fetch cancelled — updated ${stored} logos`,
  })
}

/** How many logos these workspaces have chosen for the brands of the list. */
type CountIn = (workspaceIds: readonly string[], brands: readonly string[]) => Promise<number>

export async function saveDefaultsToAllWorkspaces(
  place: RunPlace,
  workspaceIds: readonly string[],
  countIn: CountIn,
): Promise<void> {
  // The current workspace plays no part here, so only the user and the given list are checked.
  const { userId } = place
  if (!userId || workspaceIds.length === 0) {
    toast.error('No workspaces available')
    return
  }
  const brands = brandList.filter(({ logoUrl }) => logoUrl)
  if (brands.length === 0) {
    toast.success('No brands with logos to save!')
    return
  }
  const names = brands.map(({ name }) => name)
  if (!(await mayReplace(await countIn(workspaceIds, names)))) return

  // Counts pairs: 10 brands in 3 workspaces make 30 steps.
  const total = brands.length * workspaceIds.length
  const progress = {
    total,
    done: 0,
    success: 0,
    errors: 0,
    currentBrand: '',
    mode: 'missing' as const,
  }
  // Holds the brands that were stored in at least one workspace. If 1 of those 30 steps fails,
  // success is 29 while this set can still hold all 10, and the closing message names the 10.
  const stored = new Set<string>()
  let wasCancelled = false
  for (const { name, logoUrl } of brands) {
    wasCancelled = place.isCancelled()
    if (wasCancelled) break
    progress.currentBrand = name
    place.onProgress({ ...progress })
    // Read once for all of them.
    const logo: Promise<LogoFile> = readPicture(logoUrl, workspaceIds[0]!).then((picture) =>
      cleanLogo(picture),
    )
    await Promise.all(
      workspaceIds.map(async (workspaceId) => {
        // Caught for each workspace, so one failure neither stops the others nor rejects the
        // Promise.all. If the shared picture can't be read, each workspace meets that same failure
        // and errors grows by the number of workspaces.
        try {
          const address = await storeBrandLogo(
            workspaceId,
            name,
            await logo,
            fileNameFor(name, logoUrl),
          )
          await storeRow(workspaceId, userId, name, address, 'google')
          progress.success += 1
          stored.add(name)
        } catch {
          progress.errors += 1
        }
        progress.done += 1
        place.onProgress({ ...progress })
      }),
    )
  }
  place.onProgress(undefined)
  // storeRow does not go through write, so the table is refreshed here, once for the whole run and
  // after a cancelled one, too.
  void refreshTables(['emblaro_brand_logo_overrides'])
  if (wasCancelled) {
    toast.info(`Cancelled — saved ${progress.success} logo overrides across workspaces`)
  } else {
    toast.success(`Saved ${stored.size} logos across ${workspaceIds.length} workspace(s)`)
  }
}
