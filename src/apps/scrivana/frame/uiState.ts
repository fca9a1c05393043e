import { type Dispatch, type SetStateAction, useMemo, useState } from 'react'
import type { SidebarPanelId } from './places.ts'
import type { PricingItem } from './pricingItem.ts'

/** What is open around a document, and what its panels keep while they are closed. */
export interface UiFields {
  /** In percent. */
  zoom: number
  focusMode: boolean
  readingMode: boolean
  templateLibraryOpen: boolean
  /** By its id: the one that the library shows. */
  chosenTemplate: string | undefined
  aiGenerateOpen: boolean
  versionHistoryOpen: boolean
  findReplaceOpen: boolean
  tocOpen: boolean
  contentLibraryOpen: boolean
  shareDialogOpen: boolean
  shortcutsOpen: boolean
  recipientsOpen: boolean
  sendDialogOpen: boolean
  auditTrailOpen: boolean
  brandingOpen: boolean
  pricingOpen: boolean
  pricingItems: PricingItem[]
  pricingCurrency: string
  /** In percent. */
  pricingTaxRate: number
  conditionalOpen: boolean
  /** The text as its readers get it: variables filled in, and only the conditions that hold. */
  conditionalPreview: boolean
  outlineOpen: boolean
  writingCheckOpen: boolean
  rightSidebarVisible: boolean
  rightSidebarPanel: SidebarPanelId | undefined
}

const initial: UiFields = {
  zoom: 100,
  focusMode: false,
  readingMode: false,
  templateLibraryOpen: false,
  chosenTemplate: undefined,
  aiGenerateOpen: false,
  versionHistoryOpen: false,
  findReplaceOpen: false,
  tocOpen: false,
  contentLibraryOpen: false,
  shareDialogOpen: false,
  shortcutsOpen: false,
  recipientsOpen: false,
  sendDialogOpen: false,
  auditTrailOpen: false,
  brandingOpen: false,
  pricingOpen: false,
  pricingItems: [],
  pricingCurrency: 'USD',
  pricingTaxRate: 0,
  conditionalOpen: false,
  conditionalPreview: false,
  outlineOpen: false,
  writingCheckOpen: false,
  rightSidebarVisible: true,
  rightSidebarPanel: 'fields',
}

type Setters = {
  [Name in keyof UiFields as `set${Capitalize<Name>}`]: Dispatch<SetStateAction<UiFields[Name]>>
}

export interface ScrivanaUiState extends UiFields, Setters {
  /** Opens a panel of the sidebar, or closes the one that is open. */
  togglePanel: (panel: SidebarPanelId) => void
}

/** The flags by which panels and dialogs open. */
export type OverlayFlag = keyof {
  [Name in keyof UiFields as Name extends `${string}Open` ? Name : never]: true
}

export const setterOf = <Name extends keyof UiFields>(ui: ScrivanaUiState, name: Name) =>
  (ui as unknown as Record<string, Dispatch<SetStateAction<UiFields[Name]>>>)[
    `set${name[0]!.toUpperCase()}${name.slice(1)}`
  ]!

export function useScrivanaUiState(first: Partial<UiFields> = {}): ScrivanaUiState {
  const [fields, setFields] = useState(() => ({
    ...initial,
    ...first,
    // On a phone a panel covers the page, which people came for.
    ...(matchMedia('(max-width: 768px)').matches && { rightSidebarPanel: undefined }),
  }))
  const setters = useMemo(
    () =>
      Object.fromEntries(
        Object.keys(initial).map((name) => [
          `set${name[0]!.toUpperCase()}${name.slice(1)}`,
          (next: unknown) =>
            setFields((held) => {
              const before = held[name as keyof UiFields]
              return { ...held, [name]: typeof next === 'function' ? next(before) : next }
            }),
        ]),
      ) as unknown as Setters,
    [],
  )
  return useMemo(
    () => ({
      ...fields,
      ...setters,
      togglePanel: (panel) =>
        setters.setRightSidebarPanel((open) => (open === panel ? undefined : panel)),
    }),
    [fields, setters],
  )
}

/** What the ribbon does. */
export function createToolbarActions(ui: ScrivanaUiState) {
  const toggle = (name: OverlayFlag) => () => setterOf(ui, name)((isOpen) => !isOpen)
  return {
    openSidebarPanel(panel: SidebarPanelId) {
      if (ui.rightSidebarVisible && ui.rightSidebarPanel === panel) {
        ui.setRightSidebarPanel(undefined)
        return
      }
      ui.setRightSidebarVisible(true)
      ui.setRightSidebarPanel(panel)
    },
    onToggleVersionHistory: toggle('versionHistoryOpen'),
    onToggleFindReplace: toggle('findReplaceOpen'),
    onToggleTOC: toggle('tocOpen'),
    onToggleContentLibrary: toggle('contentLibraryOpen'),
    onToggleConditional: toggle('conditionalOpen'),
    onTogglePricing: toggle('pricingOpen'),
    onToggleAuditTrail: toggle('auditTrailOpen'),
    onToggleOutline: toggle('outlineOpen'),
    onToggleWritingCheck: toggle('writingCheckOpen'),
    onToggleBranding: toggle('brandingOpen'),
    onShare: () => ui.setShareDialogOpen(true),
    onSend: () => ui.setSendDialogOpen(true),
    onToggleShortcuts: () => ui.setShortcutsOpen(true),
  }
}

export type ToolbarActions = ReturnType<typeof createToolbarActions>
