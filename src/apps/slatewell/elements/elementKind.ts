import type { ReactNode } from 'react'
import type { Icon } from '#core/ui/icon.ts'
import type { BoardElement } from '../records/elements.ts'

export interface DrawnProps {
  element: BoardElement
}

type Content = Record<string, unknown>

/** A field of an element's content, as people fill it in beside the board. */
export type ContentField =
  | { kind: 'text'; key: string; label: string; placeholder?: string; isLong?: boolean }
  | {
      kind: 'choice'
      key: string
      label: string
      usual?: string
      options: readonly ContentChoice[]
    }
  | { kind: 'percent'; key: string; label: string }
  | { kind: 'color'; key: string; label: string; usual: string; recentKey: string }
  /** Rows of the same columns, each with an id, so that two people can fill them at once. */
  | {
      kind: 'rows'
      key: string
      label: string
      columns: readonly ContentColumn[]
      addLabel: string
      /** A new row, from how many there are. */
      newRow: (count: number) => Content
    }
  /** Lists of texts, each under its own name. */
  | { kind: 'lists'; lists: readonly ContentList[]; addLabel?: string }

export interface ContentChoice {
  value: string
  label: string
  icon: Icon
}

export interface ContentColumn {
  key: string
  label: string
  /** "lines" is a list of texts; "results" one with how far each has come: "Ship it 40%". */
  type?: 'text' | 'number' | 'checkbox' | 'lines' | 'results' | 'color'
  isNarrow?: boolean
}

export interface ContentList {
  key: string
  label: string
  color: string
}

/**
 * Everything about one type of element: what a new one holds, how it is drawn, and what of it is filled in. People edit
 * what is drawn, since both stand here.
 */
export interface ElementKind {
  type: string
  label: string
  icon: Icon
  width: number
  height: number
  style?: Content
  content?: () => Content
  draw: (props: DrawnProps) => ReactNode
  fields?: readonly ContentField[]
  /** A double click begins to write in it. */
  isWritten?: boolean
  /** Corners keep its proportions. */
  keepsAspect?: boolean
}
