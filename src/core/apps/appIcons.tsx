import {
  BookA,
  Boxes,
  Building2,
  Calendar,
  ChartPie,
  ClipboardList,
  Compass,
  FileText,
  GraduationCap,
  Handshake,
  Headset,
  Hexagon,
  Highlighter,
  Images,
  Landmark,
  Languages,
  LayoutGrid,
  ListChecks,
  type LucideIcon,
  Mail,
  NotebookPen,
  Orbit,
  PencilRuler,
  PenTool,
  Presentation,
  Rocket,
  ScanSearch,
  ScrollText,
  Shapes,
  ShieldCheck,
  Signature,
  SpellCheck,
  Spline,
  Store,
  Table2,
  TrendingUp,
  Users,
  Video,
  Wallet,
  Workflow,
} from 'lucide-react'
import { createElement } from 'react'
import { type AppIconComponent, appIconGlyph, frameOf, GradientTile } from './appIconGlyph.tsx'

export const tile =
  (innerIcon: LucideIcon, from: string, to: string): AppIconComponent =>
  (props) =>
    createElement(appIconGlyph, { innerIcon, gradientColors: [from, to], ...props })

export const jotwellAppIcon = tile(NotebookPen, '#fbbf24', '#d97706')
export const gridmereAppIcon = tile(Table2, '#34d399', '#059669')
export const scrivanaAppIcon = tile(FileText, '#60a5fa', '#2563eb')
export const deckoraAppIcon = tile(Presentation, '#fb923c', '#ea580c')
export const workstepAppIcon = tile(ListChecks, '#e879f9', '#c026d3')
export const postaraAppIcon = tile(Mail, '#38bdf8', '#0284c7')
export const gatheronAppIcon = tile(Video, '#22d3ee', '#0891b2')
export const daymarkAppIcon = tile(Calendar, '#818cf8', '#4f46e5')
export const sharewickAppIcon = tile(ChartPie, '#197AF0', '#135CB4')
export const purseloAppIcon = tile(Wallet, '#818cf8', '#4338ca')
export const fiscoraAppIcon = tile(Landmark, '#4ade80', '#15803d')
export const runnelAppIcon = tile(Workflow, '#e879f9', '#c026d3')
export const inquiraAppIcon = tile(ClipboardList, '#818cf8', '#4f46e5')
export const proseloAppIcon = tile(SpellCheck, '#60a5fa', '#2967BB')
export const versaloAppIcon = tile(BookA, '#22d3ee', '#0891b2')
export const crewdenAppIcon = tile(Users, '#f472b6', '#db2777')
export const bazaroAppIcon = tile(Store, '#fb923c', '#c2410c')
export const slatewellAppIcon = tile(PencilRuler, '#fb7185', '#e11d48')
export const assistraAppIcon = tile(Headset, '#a78bfa', '#7c3aed')
export const wardelAppIcon = tile(ShieldCheck, '#475569', '#1e293b')
export const metriconAppIcon = tile(TrendingUp, '#38bdf8', '#0284c7')
export const markwellAppIcon = tile(Highlighter, '#fb923c', '#ea580c')
export const glyphenAppIcon = tile(Shapes, '#e879f9', '#a21caf')
export const moodraAppIcon = tile(Images, '#34d399', '#059669')
export const suiteryAppIcon = tile(Building2, '#6366f1', '#4f46e5')
export const offerlyAppIcon = tile(Handshake, '#22d3ee', '#0e7490')
export const pactoraAppIcon = tile(ScrollText, '#60a5fa', '#1d4ed8')
export const emblaroAppIcon = tile(Hexagon, '#fb7185', '#e11d48')
export const retrivoAppIcon = tile(ScanSearch, '#4ade80', '#16a34a')
export const wayfindAppIcon = tile(Compass, '#fbbf24', '#d97706')
export const shapecraftAppIcon = tile(Spline, '#c084fc', '#7c3aed')
export const cuberaTentraAppIcon = tile(Boxes, '#818cf8', '#4f46e5')
export const orvaneAppIcon = tile(Orbit, '#818cf8', '#3730a3')
export const examoraAppIcon = tile(GraduationCap, '#fbbf24', '#d97706')
export const inksealAppIcon = tile(Signature, '#38bdf8', '#1e40af')
export const capitraAppIcon = tile(Rocket, '#34d399', '#059669')
export const chooselAppIcon = tile(LayoutGrid, '#a78bfa', '#4f46e5')
export const pictoroAppIcon = tile(PenTool, '#c084fc', '#a855f7')

/** The stages of a pipeline, each with less in it than the one before. */
export const dealwrightAppIcon: AppIconComponent = (props) => (
  <svg aria-hidden {...frameOf(props)}>
    <GradientTile name="dealwright-grad-" colors={['#2dd4bf', '#0d9488']} />
    <g fill="white">
      <rect x="5" y="6" width="4.5" height="12" rx="1.2" opacity="0.9" />
      <rect x="10.5" y="8.5" width="4" height="7" rx="1.2" opacity="0.7" />
      <rect x="15.5" y="10.5" width="3.5" height="3" rx="1" opacity="0.5" />
    </g>
  </svg>
)

/** The icon of each app by the app's id. */
export const appIconMap: Record<string, AppIconComponent> = {
  jotwell: jotwellAppIcon,
  gridmere: gridmereAppIcon,
  scrivana: scrivanaAppIcon,
  deckora: deckoraAppIcon,
  workstep: workstepAppIcon,
  postara: postaraAppIcon,
  meet: gatheronAppIcon,
  calendar: daymarkAppIcon,
  sharewick: sharewickAppIcon,
  purselo: purseloAppIcon,
  fiscora: fiscoraAppIcon,
  dealwright: dealwrightAppIcon,
  runnel: runnelAppIcon,
  inquira: inquiraAppIcon,
  proselo: proseloAppIcon,
  linguora: tile(Languages, '#a78bfa', '#7c3aed'),
  versalo: versaloAppIcon,
  crewden: crewdenAppIcon,
  bazaro: bazaroAppIcon,
  slatewell: slatewellAppIcon,
  assistra: assistraAppIcon,
  wardel: wardelAppIcon,
  metricon: metriconAppIcon,
  markwell: markwellAppIcon,
  glyphen: glyphenAppIcon,
  moodra: moodraAppIcon,
  suitery: suiteryAppIcon,
  offerly: offerlyAppIcon,
  pactora: pactoraAppIcon,
  emblaro: emblaroAppIcon,
  retrivo: retrivoAppIcon,
  wayfind: wayfindAppIcon,
  shapecraft: shapecraftAppIcon,
  'cubera-tentra': cuberaTentraAppIcon,
  orvane: orvaneAppIcon,
  examora: examoraAppIcon,
  inkseal: inksealAppIcon,
  capitra: capitraAppIcon,
  choosel: chooselAppIcon,
  pictoro: pictoroAppIcon,
}
