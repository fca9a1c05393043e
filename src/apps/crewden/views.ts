import {
  Briefcase,
  Building2,
  CalendarCheck,
  CalendarHeart,
  Car,
  ChartPie,
  CircleUser,
  Clock,
  DoorOpen,
  FileSignature,
  FileText,
  GraduationCap,
  HeartPulse,
  LifeBuoy,
  LogOut,
  Megaphone,
  Network,
  Package,
  Plane,
  Receipt,
  Scale,
  ScrollText,
  ShieldCheck,
  Sparkles,
  Star,
  StickyNote,
  Target,
  ThermometerSun,
  Trophy,
  UserCog,
  UserPlus,
  UserSearch,
  Users,
  Wallet,
} from 'lucide-react'
import type { AppView, ViewGroup } from '#core/frame/appViews.ts'
import { type FeatureView, withScreens } from '#core/frame/featureViews.ts'
import { capitalize } from '#lib/text.ts'
import { moduleScreen } from './parts/moduleScreen.tsx'
import { modules } from './records/allModules.ts'
import type { Module } from './records/module.ts'

interface Place extends Omit<AppView, 'tabs'> {
  /** The kinds of record that share this entry, by the names of their files. */
  kinds?: string
}

/** Every place of the app. Kinds that are easily taken for one another stand side by side, and each says what belongs there. */
const places: readonly { label?: string; startsFolded?: boolean; views: readonly Place[] }[] = [
  {
    views: [
      { key: 'people', label: 'People', icon: Users },
      { key: 'chart', label: 'Org chart', icon: Network, isFull: true },
      { key: 'me', label: 'My record', icon: CircleUser, right: 'person' },
      { key: 'notices', label: 'Notices', icon: Megaphone, kinds: 'notices' },
      { key: 'person', label: 'Person', icon: CircleUser, isUnlisted: true },
    ],
  },
  {
    label: 'Hiring and leaving',
    startsFolded: true,
    views: [
      { key: 'recruiting', label: 'Recruiting', icon: UserSearch, right: 'hr', isFull: true },
      {
        key: 'candidates',
        label: 'Candidates',
        icon: UserPlus,
        kinds: 'jobPostings referrals talentPool contractors',
      },
      {
        key: 'starting',
        label: 'First months',
        icon: DoorOpen,
        kinds: 'probations internships apprenticeships',
      },
      {
        key: 'moving',
        label: 'Transfers and moves',
        icon: Briefcase,
        kinds: 'transfers relocations relocationPackages secondments jobRotations',
      },
      { key: 'leaving', label: 'Leaving', icon: LogOut, kinds: 'separations exitInterviews' },
    ],
  },
  {
    label: 'Time and pay',
    startsFolded: true,
    views: [
      { key: 'payroll', label: 'Payroll', icon: Wallet, right: 'pay.all' },
      {
        key: 'contracts',
        label: 'Contracts and benefits',
        icon: FileSignature,
        kinds: 'contracts benefits payrollAdjustments',
      },
      { key: 'loans', label: 'Loans', icon: Wallet, kinds: 'loans' },
      { key: 'time', label: 'Working time', icon: Clock, kinds: 'timesheets shifts overtime' },
      { key: 'expenses', label: 'Expense claims', icon: Receipt },
      {
        key: 'travel',
        label: 'Trips and sabbaticals',
        icon: Plane,
        kinds: 'travelRequests sabbaticals',
      },
    ],
  },
  {
    label: 'Growing',
    startsFolded: true,
    views: [
      {
        key: 'reviews',
        label: 'Reviews',
        icon: Star,
        kinds: 'reviews peerReviews feedback surveys360 assessments',
      },
      { key: 'goals', label: 'Goals', icon: Target, kinds: 'goals' },
      {
        key: 'training',
        label: 'Training',
        icon: GraduationCap,
        kinds: 'trainingCourses enrolments skills certifications mentorships',
      },
      {
        key: 'thanks',
        label: 'Thanks and awards',
        icon: Trophy,
        kinds: 'recognitions awards rewardPrograms',
      },
      {
        key: 'succession',
        label: 'Succession',
        icon: Sparkles,
        kinds: 'successionPlans workforcePlans',
      },
    ],
  },
  {
    label: 'Papers',
    startsFolded: true,
    views: [
      { key: 'letters', label: 'Letters', icon: FileText, kinds: 'letters documentTemplates' },
      {
        key: 'papers',
        label: 'Cards, visas, licences',
        icon: ShieldCheck,
        kinds: 'idCards visas licences complianceRecords',
      },
      {
        key: 'notes',
        label: 'Notes and warnings',
        icon: StickyNote,
        kinds: 'notes warnings disciplinaryRecords',
      },
    ],
  },
  {
    label: 'Care',
    startsFolded: true,
    views: [
      {
        key: 'grievances',
        label: 'Grievances',
        icon: Scale,
        kinds: 'grievances appeals mediations',
      },
      {
        key: 'incidents',
        label: 'Incidents',
        icon: ShieldCheck,
        kinds: 'incidents safetyIncidents incidentReports workplaceIncidents',
      },
      {
        key: 'health',
        label: 'Health',
        icon: HeartPulse,
        kinds: 'wellness ergonomics emergencyContacts',
      },
      {
        key: 'complaints',
        label: 'Noise, heat, light, air',
        icon: ThermometerSun,
        kinds: 'noiseComplaints temperatureComplaints lightingComplaints airComplaints',
      },
    ],
  },
  {
    label: 'Workplace',
    startsFolded: true,
    views: [
      {
        key: 'bookings',
        label: 'Bookings',
        icon: CalendarCheck,
        kinds: 'roomBookings deskBookings spaceBookings amenityBookings',
      },
      {
        key: 'requests',
        label: 'Requests',
        icon: LifeBuoy,
        kinds: 'workplaceRequests maintenanceRequests accessRequests amenityRequests workOrders',
      },
      {
        key: 'places',
        label: 'Rooms and places',
        icon: Building2,
        kinds: 'seats amenities wellnessRooms parkingSpots properties housing',
      },
      {
        key: 'things',
        label: 'Things',
        icon: Package,
        kinds: 'assets lentEquipment uniforms inventory supplies library',
      },
      {
        key: 'vehicles',
        label: 'Vehicles and commuting',
        icon: Car,
        kinds: 'vehicles fleet vehicleRepairs carpools shuttles commutes',
      },
      {
        key: 'visitors',
        label: 'Visitors and doors',
        icon: DoorOpen,
        kinds: 'visitors badgeLog mealPlans pets',
      },
    ],
  },
  {
    label: 'Company',
    startsFolded: true,
    views: [
      {
        key: 'events',
        label: 'Events',
        icon: CalendarHeart,
        kinds: 'companyEvents committees volunteering suggestions',
      },
      {
        key: 'policies',
        label: 'Policies',
        icon: ScrollText,
        kinds: 'policies policyTracker acknowledgments handbooks articles',
      },
      {
        key: 'safety',
        label: 'Safety',
        icon: ShieldCheck,
        kinds: 'inspections safetyAudits drills',
      },
      {
        key: 'figures',
        label: 'Surveys and figures',
        icon: ChartPie,
        kinds: 'surveys surveyTemplates engagementResults sentiment diversity kpis',
      },
      { key: 'departments', label: 'Departments', icon: Building2 },
      { key: 'team', label: 'Who works in HR', icon: UserCog, right: 'hr' },
    ],
  },
]

const moduleOf = (name: string): Module => {
  const module = modules.get(name)
  if (!module) throw new Error(`No kind of record is called "${name}"`)
  return module
}

const withKinds = ({ kinds, ...view }: Place): AppView => {
  if (!kinds) return view
  const tabs = kinds.split(' ').map((key) => {
    const module = moduleOf(key)
    return {
      key,
      label: capitalize(module.plural ?? `${module.noun}s`),
      right: module.right,
      screen: moduleScreen(module),
    }
  })
  return { ...view, tabs }
}

const screens = import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' })

export const views: ViewGroup[] = places.map((group) => {
  const [own] = withScreens(
    [{ ...group, views: group.views.filter(({ kinds }) => !kinds) }],
    screens,
  )
  return {
    ...group,
    views: group.views.flatMap((view) =>
      view.kinds ? [withKinds(view)] : (own?.views.filter(({ key }) => key === view.key) ?? []),
    ),
  }
})
