import { useQuery } from '@tanstack/react-query'
import {
  createContext,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useMemo,
  useSyncExternalStore,
} from 'react'
import { type Json, supabase } from '#core/data/client.ts'
import { deviceRecord, useDeviceRecord } from '#core/data/deviceRecord.ts'
import { dataOf } from '#core/data/errors.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { setPackStyle } from '#core/icons/displaySettings.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { preferencesOf, setPreference } from '#core/session/preferences.ts'
import { toast } from '#core/ui/toast.tsx'
import { useRequired } from '#core/ui/useRequired.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { readBoolean, readList, readObject, readText } from '#lib/read.ts'
import { showLook } from './keptLook.ts'
import { skinSheet } from './skinSheet.ts'
import { defaultSkin, readSkin, type Skin } from './skins.ts'
import { appliedTheme, saveTheme } from './themeLibrary.ts'
import { defaultThemeId, themePreset, themePresets, usualBrandColors } from './themePresets.ts'

const settingsKey = 'theme_settings'

/** What the console says of looks: the suite's own, and whether people may have others. */
const suiteLook = tableQuery({
  key: ['suite-look'],
  tables: ['app_settings'],
  staleTime: 5 * 60_000,
  read: async (signal) => {
    const row = dataOf(
      await supabase
        .from('app_settings')
        .select('value')
        .eq('key', settingsKey)
        .abortSignal(signal)
        .maybeSingle(),
    )
    const held = readObject(row?.value)
    const id = readText(held.defaultThemeId, defaultThemeId)
    const usual = themePreset(id)?.skin ?? defaultSkin
    const { primary } = readObject(held.brandColors)
    const hasOwnAccent = primary !== undefined && primary !== usualBrandColors.primary
    const offered = readList(held.enabledThemes)
    return {
      skin: readSkin({
        ...usual,
        colors: { ...usual.colors, ...(hasOwnAccent && { primary }) },
        branding: {
          ...usual.branding,
          appName: readText(held.brandName, usual.branding.appName),
          tagline: readText(held.brandTagline, usual.branding.tagline),
        },
      }),
      allowsChoice: readBoolean(held.allowUserChoice, true),
      presets: held.enabledThemes
        ? themePresets.filter((theme) => theme.id === id || offered.includes(theme.id))
        : themePresets,
    }
  },
})

/** The themes that come along, as far as the console offers them. */
export const useThemePresets = () => useQuery(suiteLook).data?.presets ?? themePresets

/** A change that the backend hasn't confirmed: it counts here, and is sent again by the next start. */
const unsaved = deviceRecord<{ userId: string; skin: Skin | null } | null>({
  key: 'orvane-unsaved-look',
  read: (stored) => {
    const { userId, skin } = readObject(stored)
    return typeof userId === 'string' ? { userId, skin: skin ? readSkin(skin) : null } : null
  },
})

/** A person's own look comes before that of their workspace, and that before the suite's. */
function useSkinInForce() {
  const { user } = useAuth()
  const { currentWorkspace } = useWorkspace()
  const { data: preferences } = useQuery(preferencesOf(user?.id))
  const { data: applied } = useQuery(appliedTheme(currentWorkspace?.id))
  const { data: suite } = useQuery(suiteLook)
  const waiting = useDeviceRecord(unsaved)
  const own = waiting && waiting.userId === user?.id ? waiting.skin : preferences?.skin
  const canChoose = suite?.allowsChoice ?? true
  const house = applied ?? suite?.skin ?? defaultSkin
  const isOwn = canChoose && Boolean(own)
  const skin = useMemo(() => (isOwn ? readSkin(own) : house), [isOwn, own, house])
  // Until all three have answered, the kept look stands.
  const isKnown = preferences !== undefined && suite !== undefined && applied !== undefined
  return { skin, house, isOwn, canChoose, isKnown, userId: user?.id }
}

let shown = defaultSkin
const listeners = new Set<() => void>()

/** The suite's name and logo as this person sees them. */
export const useBranding = (): Skin['branding'] =>
  useSyncExternalStore(
    (listener) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    () => shown,
  ).branding

function show(skin: Skin): void {
  shown = skin
  showLook(skinSheet(skin))
  setPackStyle(skin.iconPack)
  for (const listener of listeners) listener()
}

/** Gives the page the look that is in force, for as long as somebody is signed in. */
export function SkinLook() {
  const { skin, isKnown, userId } = useSkinInForce()
  useLayoutEffect(() => {
    if (isKnown) show(skin)
  }, [skin, isKnown])
  useEffect(() => {
    if (userId && unsaved.get()?.userId === userId) void send()
  }, [userId])
  const waiting = useDeviceRecord(unsaved)
  useEffect(() => {
    if (!userId || waiting?.userId !== userId) return
    // Another window lets go of its change once it is stored, and here it must go on standing: the next change
    // made here builds on it.
    queryClient.setQueryData(
      preferencesOf(userId).queryKey,
      (held) => held && { ...held, skin: waiting.skin },
    )
  }, [waiting, userId])
  useEffect(() => () => show(defaultSkin), [])
  return null
}

interface SkinState {
  skin: Skin
  /** The look without a choice of one's own. */
  house: Skin
  /** Chosen by this person. */
  isOwn: boolean
  /** The console lets people choose. */
  canChoose: boolean
  /** Top-level fields replace the current ones. */
  updateSkin: (changed: Partial<Skin>) => void
  setSkin: (skin: Skin) => void
  /** Back to the look of the house. */
  resetSkin: () => void
  /** Keeps a look in the library: one's own, or that of a workspace. */
  saveToLibrary: typeof saveTheme
}

const SkinContext = createContext<SkinState | undefined>(undefined)

/** Each stroke of a slider is shown at once, and stored when it rests. */
let saving: ReturnType<typeof setTimeout> | undefined

function keep(userId: string, skin: Skin | null): void {
  unsaved.set({ userId, skin })
  clearTimeout(saving)
  saving = setTimeout(send, 400)
}

async function send(): Promise<void> {
  const change = unsaved.get()
  if (!change) return
  try {
    await setPreference(change.userId, 'skin', change.skin as unknown as Json)
    // Another may have been made meanwhile.
    if (unsaved.get() === change) unsaved.set(null)
  } catch (error) {
    toast.error('This look isn’t saved yet', { description: (error as Error).message })
  }
}

/** Holds the current look for those who change it. */
export function SkinProvider({ children }: { children: ReactNode }) {
  const { skin, house, isOwn, canChoose, userId } = useSkinInForce()
  const state = useMemo<SkinState>(() => {
    const setSkin = (next: Skin) => {
      if (userId && canChoose) keep(userId, next)
    }
    return {
      skin,
      house,
      isOwn,
      canChoose,
      setSkin,
      updateSkin: (changed) => setSkin({ ...skin, ...changed }),
      resetSkin: () => userId && keep(userId, null),
      saveToLibrary: saveTheme,
    }
  }, [skin, house, isOwn, canChoose, userId])
  return <SkinContext value={state}>{children}</SkinContext>
}

export const useSkin = (): SkinState =>
  useRequired(SkinContext, 'useSkin must be used within a SkinProvider')
