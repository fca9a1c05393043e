import {
  Accessibility,
  BarChart3,
  Bell,
  BookOpen,
  Brain,
  Calendar,
  ClipboardCheck,
  ClipboardList,
  Code2,
  Eye,
  FileBarChart,
  FileClock,
  FileQuestion,
  FileUp,
  GitCompare,
  GraduationCap,
  Heart,
  KanbanSquare,
  LayoutDashboard,
  LayoutTemplate,
  Library,
  LineChart,
  Mail,
  MessageSquare,
  MonitorPlay,
  PenLine,
  Plug,
  Radio,
  Scale,
  ShieldAlert,
  ShieldCheck,
  Sparkles,
  Star,
  Store,
  Target,
  UserCheck,
  Users,
  UsersRound,
  Workflow,
  Zap,
} from 'lucide-react'
import { type FeatureView, type PlannedGroup, withScreens } from '#core/frame/featureViews.ts'

const manage = { right: 'manager' }
const admin = { right: 'admin' }

/** Every place of the app, for those of the team whom it concerns. */
const places: readonly PlannedGroup[] = [
  {
    label: 'Core',
    views: [
      { key: 'dashboard', label: 'Dashboard', icon: LayoutDashboard, ...manage },
      { key: 'grading', label: 'Grading', icon: PenLine, right: 'reviewer' },
      { key: 'test-library', label: 'Test Library', icon: Library, ...manage },
      { key: 'test-builder', label: 'Test Builder', icon: Library, isUnlisted: true, ...manage },
      { key: 'question-bank', label: 'Question Bank', icon: FileQuestion, ...manage },
    ],
  },
  {
    label: 'Assessments',
    views: [
      { key: 'assessments', label: 'Assessments', icon: ClipboardList, ...manage },
      {
        key: 'assessment-builder',
        label: 'New Assessment',
        icon: ClipboardList,
        isUnlisted: true,
        ...manage,
      },
      { key: 'templates', label: 'Templates', icon: LayoutTemplate, ...manage },
      { key: 'marketplace', label: 'Marketplace', icon: Store, ...manage },
    ],
  },
  {
    label: 'Candidates',
    views: [
      { key: 'candidates', label: 'Candidates', icon: Users, ...manage },
      { key: 'pipeline', label: 'Pipeline', icon: KanbanSquare, isFull: true, ...manage },
      { key: 'invitations', label: 'Invitations', icon: Mail, ...manage },
      { key: 'communications', label: 'Messages', icon: MessageSquare, ...manage },
    ],
  },
  {
    label: 'Results',
    views: [
      { key: 'results', label: 'Results', icon: ClipboardCheck, ...manage },
      { key: 'comparison', label: 'Compare', icon: GitCompare, ...manage },
      { key: 'scorecard', label: 'Scorecard', icon: UserCheck, ...manage },
      { key: 'feedback', label: 'Feedback', icon: Star, ...manage },
    ],
  },
  {
    label: 'Specialist',
    startsFolded: true,
    views: [
      { key: 'iq-center', label: 'IQ Center', icon: Brain, ...manage },
      { key: 'coding-challenges', label: 'Coding', icon: Code2, ...manage },
      { key: 'personality', label: 'Personality', icon: Heart, ...manage },
      { key: 'test-portal', label: 'Test Portal', icon: MonitorPlay, isFull: true, ...manage },
      { key: 'candidate-portal', label: 'Candidate Hub', icon: Eye, isFull: true, ...manage },
      { key: 'rubrics', label: 'Rubrics', icon: Scale, ...manage },
    ],
  },
  {
    label: 'Insights',
    startsFolded: true,
    views: [
      { key: 'analytics', label: 'Analytics', icon: BarChart3, ...manage },
      { key: 'deep-analytics', label: 'Deep Analytics', icon: LineChart, ...manage },
      { key: 'report-builder', label: 'Reports', icon: FileBarChart, ...manage },
      { key: 'live-monitor', label: 'Live Monitor', icon: Radio, ...manage },
      { key: 'benchmarking', label: 'Benchmarking', icon: Target, ...manage },
      { key: 'ai-suite', label: 'AI Suite', icon: Sparkles, ...manage },
      { key: 'public-portal', label: 'Public Portal', icon: GraduationCap, ...manage },
    ],
  },
  {
    label: 'Operations',
    startsFolded: true,
    views: [
      { key: 'automations', label: 'Automations', icon: Zap, ...manage },
      { key: 'workflows', label: 'Workflows', icon: Workflow, ...manage },
      { key: 'calendar', label: 'Calendar', icon: Calendar, isFull: true, ...manage },
      { key: 'import-export', label: 'Import / Export', icon: FileUp, ...manage },
      { key: 'proctoring', label: 'Proctoring', icon: ShieldAlert, ...manage },
    ],
  },
  {
    label: 'Admin',
    startsFolded: true,
    views: [
      { key: 'teams', label: 'Teams', icon: UsersRound, right: 'reviewer' },
      { key: 'roles', label: 'Roles', icon: ShieldCheck, ...manage },
      { key: 'compliance', label: 'Compliance', icon: BookOpen, ...admin },
      { key: 'audit-trail', label: 'Audit Trail', icon: FileClock, ...manage },
      { key: 'integrations', label: 'Integrations', icon: Plug, ...admin },
      { key: 'notification-center', label: 'Notifications', icon: Bell, ...manage },
      { key: 'accessibility', label: 'Accessibility', icon: Accessibility, ...admin },
    ],
  },
]

export const views = withScreens(
  places,
  import.meta.glob<FeatureView[]>('./*/views.ts', { eager: true, import: 'default' }),
)
