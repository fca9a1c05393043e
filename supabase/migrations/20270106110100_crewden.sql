-- ---------------------------------------------------------------- people

-- What somebody is called by, in the app where they sign in; and whether and how they leave.
alter table public.crewden_employees
  add column account_id uuid references auth.users (id) on delete set null,
  add column leaves_as text check (leaves_as in ('resigned', 'terminated')),
  add unique (id, workspace_id);
create unique index on public.crewden_employees (workspace_id, account_id);
create index on public.crewden_employees (account_id) where account_id is not null;
create index on public.crewden_employees (workspace_id, lower(trim(email)));
create index on public.crewden_employees (manager_id);

drop trigger guard_pay on public.crewden_employees;

-- Who works in HR beside the admins, and what more they were appointed to.
create table public.crewden_roles (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  user_id uuid not null references auth.users (id) on delete cascade,
  sees_pay boolean not null default false,
  handles_cases boolean not null default false,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (workspace_id, user_id)
);
create index on public.crewden_roles (user_id);

create table public.crewden_salaries (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  employee_id uuid not null references public.crewden_employees (id) on delete cascade,
  from_day date not null check (from_day between '1900-01-01' and '2999-12-31'),
  salary numeric not null check (salary >= 0 and salary < 'Infinity'),
  reason text,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (employee_id, from_day)
);
insert into public.crewden_salaries (workspace_id, employee_id, from_day, salary, created_by)
select workspace_id, id, coalesce(hire_date, created_at::date), salary, null from public.crewden_employees where salary is not null;

create table public.crewden_notifications (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  user_id uuid not null references auth.users (id) on delete cascade,
  title text not null,
  detail text,
  place text,
  is_read boolean not null default false,
  created_at timestamptz not null default now()
);
create index on public.crewden_notifications (user_id, created_at desc);

-- Who wrote what has no name on it. Only functions of the database read it.
create table app.unnamed_authors (
  record_id uuid primary key,
  user_id uuid references auth.users (id) on delete cascade
);
create index on app.unnamed_authors (user_id);

-- The adjustments that a payslip holds, so that none is paid twice.
alter table public.ledgra_pay_run_lines add column adjustment_ids uuid[] not null default '{}';
create index on public.ledgra_pay_run_lines using gin (adjustment_ids) where adjustment_ids <> '{}';

-- ---------------------------------------------------------------- records

-- Whose the records of each table are, as `protect_people` was told.
create table app.people_kinds (name text primary key, owner_right text not null, people text[] not null, seen text not null);

create table app.people_record (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  created_by uuid default auth.uid(),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table public.crewden_job_postings (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), department_id uuid, employment_type text not null default 'full_time',
  location text, description text, posted_at timestamptz not null default now(), status text not null default 'open'
);

create table public.crewden_applicants (
  like app.people_record including all,
  job_posting_id uuid not null, first_name text not null check (trim(first_name) <> ''),
  last_name text not null check (trim(last_name) <> ''), email text, phone text, source text not null default 'direct',
  stage text not null default 'applied', rating integer check (rating between 1 and 5), employee_id uuid
);

create table public.crewden_reviews (
  like app.people_record including all,
  employee_id uuid, reviewer_id uuid, review_period text, rating integer not null default 3, strengths text,
  improvements text, goals text, status text not null default 'draft'
);

create table public.crewden_goals (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), employee_id uuid, description text,
  goal_type text not null default 'individual', priority text not null default 'medium', due_date date,
  key_results jsonb, progress integer not null default 0 check (progress between 0 and 100),
  status text not null default 'in_progress'
);

create table public.crewden_training_courses (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), description text, category text not null default 'general',
  duration_hours numeric not null default 1, format text not null default 'online', instructor text,
  is_mandatory boolean not null default false
);

create table public.crewden_training_enrollments (
  like app.people_record including all,
  course_id uuid, employee_id uuid, unique (course_id, employee_id)
);

create table public.crewden_grievances (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), employee_id uuid, description text,
  category text not null default 'general', priority text not null default 'medium',
  is_anonymous boolean not null default false, resolution text, status text not null default 'open'
);

create table public.crewden_incidents (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), description text, incident_type text not null default 'near_miss',
  severity text not null default 'low', location text, incident_date date, reported_by uuid, witnesses text,
  corrective_actions text, resolution_notes text, status text not null default 'reported'
);

create table public.crewden_exit_interviews (
  like app.people_record including all,
  employee_id uuid, interviewer_id uuid, interview_date date, reason_for_leaving text not null default 'voluntary',
  overall_rating integer not null default 3, would_return boolean not null default false, feedback jsonb,
  key_insights text, recommendations text
);

create table public.crewden_recognitions (
  like app.people_record including all,
  recipient_id uuid, given_by_id uuid, category text not null default 'kudos',
  message text not null check (trim(message) <> ''), constraint not_oneself check (recipient_id <> given_by_id)
);

create table public.crewden_surveys (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), description text, category text not null default 'engagement',
  is_anonymous boolean not null default true, questions jsonb
);

create table public.crewden_wellness (
  like app.people_record including all,
  employee_id uuid, mood_score integer not null default 3, energy_level integer not null default 3,
  stress_level integer not null default 3, workload_rating integer not null default 3,
  category text not null default 'general', notes text, is_anonymous boolean not null default false,
  needs_followup boolean not null default false, check_in_date date not null default current_date
);

create table public.crewden_shifts (
  like app.people_record including all,
  employee_id uuid, shift_date date not null, start_time time not null default '09:00',
  end_time time not null default '17:00', break_minutes integer not null default 0,
  shift_type text not null default 'regular', location text
);

create table public.crewden_timesheets (
  like app.people_record including all,
  employee_id uuid, week_start date not null, project text, entries jsonb, notes text,
  total_hours numeric not null default 0 check (total_hours between 0 and 168),
  billable_hours numeric not null default 0, overtime_hours numeric not null default 0
);

create table public.crewden_contracts (
  like app.people_record including all,
  employee_id uuid, title text not null check (trim(title) <> ''), contract_type text not null default 'permanent',
  start_date date, end_date date, salary numeric, currency text, pay_frequency text not null default 'monthly',
  working_hours numeric not null default 40, notice_period_days integer not null default 30
);

create table public.crewden_benefits (
  like app.people_record including all,
  employee_id uuid, benefit_type text not null default 'health', plan_name text not null check (trim(plan_name) <> ''),
  provider text, coverage_level text not null default 'individual', employer_contribution numeric not null default 0,
  employee_contribution numeric not null default 0, currency text, start_date date, end_date date, notes text,
  status text not null default 'pending'
);

create table public.crewden_assets (
  like app.people_record including all,
  asset_tag text not null check (trim(asset_tag) <> ''), name text not null check (trim(name) <> ''),
  category text not null default 'equipment', brand text, model text, serial_number text, purchase_cost numeric,
  condition text not null default 'new', location text, assigned_to uuid, assigned_at timestamptz, currency text,
  status text not null default 'available'
);

create table public.crewden_compliance (
  like app.people_record including all,
  employee_id uuid, title text not null check (trim(title) <> ''),
  compliance_type text not null default 'certification', issuing_authority text, reference_number text,
  issue_date date, expiry_date date, is_mandatory boolean not null default false,
  reminder_days integer not null default 30, notes text, verified_at timestamptz,
  status text not null default 'pending'
);

create table public.crewden_policies (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), content text, category text not null default 'general',
  effective_date date, review_date date, requires_acknowledgment boolean not null default false
);

create table public.crewden_workforce_plans (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), department text,
  fiscal_year integer default extract(year from current_date)::integer, quarter text not null default 'annual',
  priority text not null default 'medium', planned_headcount integer not null default 0,
  current_headcount integer not null default 0, budget_allocated numeric not null default 0, currency text,
  timeline text, justification text, roles_needed jsonb
);

create table public.crewden_document_templates (
  like app.people_record including all,
  name text not null check (trim(name) <> ''), category text not null default 'general', description text,
  content text not null default '', is_active boolean not null default true, variables jsonb not null default '[]',
  usage_count integer not null default 0
);

create table public.crewden_skills (
  like app.people_record including all,
  skill_name text not null check (trim(skill_name) <> ''), employee_id uuid,
  category text not null default 'technical', proficiency_level integer not null default 3,
  years_experience numeric not null default 0, is_primary boolean not null default false, target_level integer,
  notes text, verified_at timestamptz
);

create table public.crewden_feedback (
  like app.people_record including all,
  subject_employee_id uuid, reviewer_employee_id uuid, feedback_type text not null default 'peer', review_cycle text,
  overall_rating integer not null default 3, strengths text, areas_for_improvement text, comments text,
  is_anonymous boolean not null default false, competency_ratings jsonb,
  submitted_at timestamptz not null default now(), status text not null default 'submitted'
);

create table public.crewden_certifications (
  like app.people_record including all,
  certification_name text not null check (trim(certification_name) <> ''), employee_id uuid,
  issuing_organization text not null check (trim(issuing_organization) <> ''),
  category text not null default 'professional', credential_id text, issue_date date not null, expiry_date date,
  verification_url text, cost numeric not null default 0, paid_by text not null default 'company', notes text,
  currency text
);

create table public.crewden_awards (
  like app.people_record including all,
  award_name text not null check (trim(award_name) <> ''), employee_id uuid,
  award_type text not null default 'recognition', description text, awarded_date date, awarded_by text,
  monetary_value numeric not null default 0, is_public boolean not null default true, ceremony_name text,
  badge_emoji text not null default '🏆', currency text
);

create table public.crewden_letters (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), employee_id uuid, letter_type text not null default 'offer',
  content text, issued_date date, effective_date date, issued_by text, notes text,
  status text not null default 'draft'
);

create table public.crewden_employee_notes (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), employee_id uuid, note_type text not null default 'general',
  content text not null check (trim(content) <> ''), is_private boolean not null default false,
  is_pinned boolean not null default false, follow_up_date date, tags text[] not null default '{}',
  follow_up_completed boolean not null default false
);

create table public.crewden_disciplinary (
  like app.people_record including all,
  subject text not null check (trim(subject) <> ''), employee_id uuid,
  action_type text not null default 'verbal_warning', severity text not null default 'low', description text,
  incident_date date, reported_by text, witnesses text, corrective_action text, follow_up_date date,
  is_confidential boolean not null default true, status text not null default 'open'
);

create table public.crewden_warnings (
  like app.people_record including all,
  subject text not null check (trim(subject) <> ''), employee_id uuid, warning_type text not null default 'verbal',
  severity text not null default 'minor', category text not null default 'performance', description text,
  incident_date date, issued_by text, corrective_action text, improvement_deadline date, notes text,
  warning_date date not null default current_date, employee_acknowledged boolean not null default false,
  acknowledged_at timestamptz, acknowledged_for_them boolean not null default false,
  is_resolved boolean not null default false, resolved_at timestamptz, status text not null default 'active'
);

create table public.crewden_loans (
  like app.people_record including all,
  employee_id uuid, loan_type text not null default 'salary_advance', amount numeric not null,
  interest_rate numeric not null default 0, tenure_months integer not null default 12, purpose text, guarantor text,
  notes text,
  monthly_deduction numeric generated always as (round(amount * (1 + greatest(interest_rate, 0) / 100 * tenure_months / 12) / nullif(tenure_months, 0), 2)) stored,
  instalments_paid integer not null default 0, total_repaid numeric not null default 0,
  outstanding_balance numeric generated always as (amount - total_repaid) stored,
  applied_date date not null default current_date, approved_date date, disbursement_date date, approved_by text,
  currency text, status text not null default 'pending', check (amount > 0 and tenure_months > 0)
);

create table public.crewden_overtime (
  like app.people_record including all,
  employee_id uuid, overtime_date date not null, start_time time, end_time time, hours numeric not null default 0,
  overtime_type text not null default 'regular', rate_multiplier numeric not null default 1.5,
  base_hourly_rate numeric not null default 0, reason text, project text,
  comp_off_granted boolean not null default false, comp_off_date date, notes text,
  overtime_pay numeric generated always as (round(hours * base_hourly_rate * rate_multiplier, 2)) stored,
  approved_by text, currency text, status text not null default 'pending'
);

create table public.crewden_travel_requests (
  like app.people_record including all,
  purpose text not null check (trim(purpose) <> ''), employee_id uuid, trip_type text not null default 'domestic',
  destination text not null check (trim(destination) <> ''), departure_date date not null, return_date date not null,
  transport_mode text not null default 'flight', accommodation_required boolean not null default true,
  hotel_preference text, estimated_budget numeric not null default 0, advance_required boolean not null default false,
  advance_amount numeric not null default 0, visa_required boolean not null default false, emergency_contact text,
  notes text, approved_by text, currency text, status text not null default 'submitted'
);

create table public.crewden_relocations (
  like app.people_record including all,
  employee_id uuid, relocation_type text not null default 'domestic',
  from_location text not null check (trim(from_location) <> ''),
  to_location text not null check (trim(to_location) <> ''), effective_date date not null, end_date date,
  reason text not null default 'business_need', relocation_package text not null default 'standard',
  estimated_cost numeric not null default 0, housing_assistance boolean not null default false,
  moving_allowance numeric not null default 0, travel_allowance numeric not null default 0,
  visa_sponsorship boolean not null default false, family_relocation boolean not null default false,
  family_members integer not null default 0, notes text, approved_by text, currency text,
  status text not null default 'proposed'
);

create table public.crewden_separations (
  like app.people_record including all,
  employee_id uuid, separation_type text not null default 'resignation', reason text, resignation_date date,
  last_working_date date, notice_period_days integer not null default 30,
  rehire_eligible boolean not null default true, notes text
);

create table public.crewden_referrals (
  like app.people_record including all,
  candidate_name text not null check (trim(candidate_name) <> ''), referred_by uuid,
  position text not null check (trim(position) <> ''), candidate_email text, candidate_phone text, department text,
  referral_source text not null default 'internal', relationship text not null default 'colleague',
  candidate_linkedin text, years_experience integer not null default 0, current_company text,
  candidate_current_role text, referral_bonus numeric not null default 0, notes text, currency text,
  status text not null default 'submitted'
);

create table public.crewden_workplace_requests (
  like app.people_record including all,
  subject text not null check (trim(subject) <> ''), employee_id uuid, request_type text not null default 'it_support',
  priority text not null default 'medium', description text, location text, preferred_date date,
  estimated_cost numeric not null default 0, notes text, assigned_to text, actual_cost numeric, vendor text,
  satisfaction_rating integer, currency text, status text not null default 'submitted'
);

create table public.crewden_uniforms (
  like app.people_record including all,
  item_name text not null check (trim(item_name) <> ''), employee_id uuid,
  uniform_type text not null default 'standard', size text, color text, quantity integer not null default 1,
  unit_cost numeric not null default 0, vendor text, deposit_amount numeric not null default 0, notes text,
  total_cost numeric generated always as (round(quantity * unit_cost, 2)) stored, issue_date date,
  condition_on_issue text not null default 'new', deposit_refunded boolean not null default false,
  expected_return_date date, is_returned boolean not null default false, return_date date, currency text,
  status text not null default 'requested'
);

create table public.crewden_vehicles (
  like app.people_record including all,
  make text not null check (trim(make) <> ''), model text not null check (trim(model) <> ''), assigned_to uuid,
  vehicle_type text not null default 'sedan', year integer, license_plate text, color text,
  fuel_type text not null default 'gasoline', odometer_reading numeric not null default 0, insurance_provider text,
  insurance_expiry date, registration_expiry date, next_service_date date,
  monthly_allowance numeric not null default 0, purchase_cost numeric not null default 0, parking_spot text,
  notes text, current_value numeric, currency text, status text not null default 'available'
);

create table public.crewden_housing (
  like app.people_record including all,
  property_name text not null check (trim(property_name) <> ''), employee_id uuid,
  housing_type text not null default 'apartment', address text, city text, unit_number text,
  bedrooms integer not null default 1, occupancy_type text not null default 'single',
  monthly_rent numeric not null default 0, company_contribution numeric not null default 0,
  deposit_amount numeric not null default 0, furnishing_status text not null default 'furnished', move_in_date date,
  lease_end date, landlord_name text, notes text,
  employee_contribution numeric generated always as (greatest(monthly_rent - company_contribution, 0)) stored,
  currency text
);

create table public.crewden_id_cards (
  like app.people_record including all,
  card_number text not null check (trim(card_number) <> ''), employee_id uuid,
  card_type text not null default 'standard', access_level text not null default 'standard', expiry_date date,
  blood_group text, emergency_contact text, emergency_phone text, rfid_tag text, notes text,
  is_active boolean not null default true, deactivated_at timestamptz, status text not null default 'active'
);

create table public.crewden_visas (
  like app.people_record including all,
  document_number text not null check (trim(document_number) <> ''), employee_id uuid,
  visa_type text not null default 'work', document_type text not null default 'visa', issuing_country text,
  nationality text, issue_date date, expiry_date date, sponsor text, sponsor_type text not null default 'company',
  profession_on_visa text, max_entries text not null default 'multiple', cost numeric not null default 0,
  paid_by text not null default 'company', notes text, medical_status text not null default 'not_required',
  biometrics_done boolean not null default false, currency text, status text not null default 'active'
);

create table public.crewden_amenities (
  like app.people_record including all,
  name text not null check (trim(name) <> ''), amenity_type text not null default 'facility', location text,
  floor_building text, operating_hours text, days_available text, provider text, capacity integer,
  booking_required boolean not null default false, is_accessible boolean not null default true,
  is_free boolean not null default true, monthly_cost numeric not null default 0,
  annual_budget numeric not null default 0, employee_contribution numeric not null default 0, description text,
  notes text, currency text
);

create table public.crewden_amenity_bookings (
  like app.people_record including all,
  amenity_name text not null check (trim(amenity_name) <> ''), employee_id uuid, booked_by_name text,
  booked_by_department text, booking_date date not null, start_time time not null, end_time time not null,
  amenity_type text not null default 'meeting_room', purpose_category text not null default 'meeting', purpose text,
  attendee_count integer, amenity_location text, building text, floor text,
  catering_required boolean not null default false, av_equipment boolean not null default false,
  video_conference boolean not null default false, setup_required boolean not null default false, notes text,
  check_in_time timestamptz, check_out_time timestamptz, no_show boolean not null default false,
  status text not null default 'confirmed'
);

create table public.crewden_seating (
  like app.people_record including all,
  employee_id uuid, employee_name text, department text, seat_type text not null default 'desk',
  booking_type text not null default 'permanent', days_per_week integer not null default 5, team text, building text,
  floor text, zone text, section text, seat_number text, desk_number text, room_name text, wing text,
  has_monitor boolean not null default true, monitor_count integer not null default 1,
  has_docking_station boolean not null default false, has_standing_option boolean not null default false,
  is_window_seat boolean not null default false, is_accessible boolean not null default true, notes text
);

create table public.crewden_desk_hoteling (
  like app.people_record including all,
  booking_title text not null check (trim(booking_title) <> ''), employee_id uuid, employee_name text,
  employee_department text, booking_date date not null, desk_name text, desk_type text not null default 'standard',
  building text, floor text, zone text, employee_team text, is_all_day boolean not null default true,
  has_monitor boolean not null default true, has_docking_station boolean not null default true, notes text
);

create table public.crewden_workspace_reservations (
  like app.people_record including all,
  reservation_title text not null check (trim(reservation_title) <> ''), employee_id uuid, requester_name text,
  requester_department text, space_name text, space_type text not null default 'meeting_room',
  purpose text not null default 'meeting', reservation_date date not null, start_time time, end_time time,
  attendees_count integer not null default 1, building text, floor text,
  needs_projector boolean not null default false, needs_video_conference boolean not null default false, notes text
);

create table public.crewden_room_bookings (
  like app.people_record including all,
  booking_title text not null check (trim(booking_title) <> ''), room_name text not null check (trim(room_name) <> ''),
  employee_id uuid, booked_by text, department text, start_time timestamp not null, end_time timestamp not null,
  room_type text not null default 'meeting_room', booking_category text not null default 'internal',
  capacity integer not null default 10, catering_requested boolean not null default false,
  av_setup_required boolean not null default false, video_conferencing boolean not null default false, notes text,
  duration_minutes integer generated always as (case when end_time > start_time then round(extract(epoch from end_time - start_time) / 60)::integer end) stored
);

create table public.crewden_wellness_rooms (
  like app.people_record including all,
  room_name text not null check (trim(room_name) <> ''), room_type text not null default 'meditation',
  category text not null default 'mental_health', room_number text, building text, floor text,
  capacity integer not null default 1, booking_duration_min integer not null default 30,
  is_bookable boolean not null default true, has_lock boolean not null default true,
  has_sound_proofing boolean not null default false, has_natural_light boolean not null default false, notes text
);

create table public.crewden_parking (
  like app.people_record including all,
  spot_number text, employee_id uuid, employee_name text, department text, spot_type text not null default 'standard',
  permit_type text not null default 'annual', permit_cost numeric, lot_name text, building text, level text, zone text,
  license_plate text, vehicle_make text, vehicle_model text, vehicle_color text,
  is_covered boolean not null default false, is_secured boolean not null default false,
  has_ev_charger boolean not null default false, swap_eligible boolean not null default true, notes text,
  currency text
);

create table public.crewden_company_properties (
  like app.people_record including all,
  property_name text not null check (trim(property_name) <> ''), property_type text not null default 'office',
  property_category text not null default 'owned', city text, state text, country text not null default '',
  total_area_sqft numeric, floor_count integer not null default 1, max_occupancy integer,
  green_building boolean not null default false, notes text
);

create table public.crewden_maintenance_requests (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), employee_id uuid, requester_name text, requester_department text,
  request_type text not null default 'repair', priority text not null default 'medium',
  category text not null default 'general', description text, location_building text, location_floor text,
  location_room text, asset_affected text, is_safety_hazard boolean not null default false,
  affects_operations boolean not null default false, estimated_cost numeric, estimated_hours numeric, notes text,
  started_at timestamptz, completed_at timestamptz, verified_at timestamptz, currency text, request_number text,
  status text not null default 'submitted'
);

create table public.crewden_work_orders (
  like app.people_record including all,
  order_title text not null check (trim(order_title) <> ''), order_type text not null default 'maintenance',
  order_category text not null default 'corrective', priority text not null default 'medium', order_description text,
  requested_by text, assigned_to text, location text, building text, asset_name text, estimated_hours numeric,
  estimated_cost numeric, currency text, status text not null default 'open'
);

create table public.crewden_amenity_requests (
  like app.people_record including all,
  request_title text not null check (trim(request_title) <> ''), employee_id uuid, requester_name text,
  requester_department text, request_type text not null default 'new_amenity',
  category text not null default 'facilities', priority text not null default 'medium',
  urgency text not null default 'normal', request_description text, requester_location text, requester_building text,
  requester_floor text, affected_area text, desired_outcome text, health_safety_concern boolean not null default false,
  ada_compliance_related boolean not null default false, notes text, request_number text,
  status text not null default 'submitted'
);

create table public.crewden_noise_complaints (
  like app.people_record including all,
  complaint_title text not null check (trim(complaint_title) <> ''), employee_id uuid, complainant_name text,
  complainant_department text, location text not null check (trim(location) <> ''),
  noise_type text not null default 'conversation', noise_level text not null default 'moderate',
  frequency text not null default 'daily', impact_on_work text not null default 'moderate', complaint_description text,
  building text, floor text, zone text, concentration_affected boolean not null default true,
  stress_level_increase boolean not null default false, headaches_reported boolean not null default false, notes text,
  complaint_number text, status text not null default 'submitted'
);

create table public.crewden_temperature_complaints (
  like app.people_record including all,
  complaint_title text not null check (trim(complaint_title) <> ''), employee_id uuid, complainant_name text,
  complainant_department text, location text not null check (trim(location) <> ''),
  temperature_issue text not null default 'too_cold', severity text not null default 'moderate',
  impact_on_work text not null default 'moderate', frequency text not null default 'daily', current_temp_f numeric,
  desired_temp_f numeric, building text, floor text, concentration_affected boolean not null default true,
  fatigue_reported boolean not null default false, headaches_reported boolean not null default false, notes text,
  complaint_number text, status text not null default 'submitted'
);

create table public.crewden_lighting_complaints (
  like app.people_record including all,
  complaint_title text not null check (trim(complaint_title) <> ''), employee_id uuid, complainant_name text,
  complainant_department text, location text not null check (trim(location) <> ''),
  lighting_issue text not null default 'too_dim', severity text not null default 'moderate',
  light_type text not null default 'led', fixture_type text not null default 'ceiling',
  impact_on_work text not null default 'moderate', current_lux_level integer, desired_lux_level integer, building text,
  floor text, eye_strain_reported boolean not null default true, headaches_reported boolean not null default false,
  screen_visibility_issues boolean not null default false, notes text, complaint_number text,
  status text not null default 'submitted'
);

create table public.crewden_air_quality_complaints (
  like app.people_record including all,
  complaint_title text not null check (trim(complaint_title) <> ''), employee_id uuid, complainant_name text,
  complainant_department text, location text not null check (trim(location) <> ''),
  air_issue text not null default 'stuffy', severity text not null default 'moderate',
  ventilation_type text not null default 'central_hvac', impact_on_work text not null default 'moderate',
  building text, floor text, breathing_difficulty boolean not null default false,
  headaches boolean not null default false, has_asthma boolean not null default false, notes text,
  complaint_number text, status text not null default 'submitted'
);

create table public.crewden_workplace_inventory (
  like app.people_record including all,
  item_name text not null check (trim(item_name) <> ''), item_type text not null default 'office_supply',
  category text not null default 'general', unit_of_measure text not null default 'piece',
  quantity_on_hand integer not null default 0, unit_cost numeric, reorder_point integer not null default 0,
  reorder_quantity integer not null default 0, item_code text, brand text, supplier text, storage_location text,
  bin_number text, barcode text, auto_reorder boolean not null default false,
  is_restricted boolean not null default false, notes text,
  total_value numeric generated always as (nullif(quantity_on_hand * unit_cost, 0)) stored,
  status text generated always as (case when quantity_on_hand = 0 then 'out_of_stock' when quantity_on_hand <= reorder_point then 'low_stock' else 'in_stock' end) stored,
  currency text
);

create table public.crewden_office_supplies (
  like app.people_record including all,
  item_name text not null check (trim(item_name) <> ''), item_category text not null default 'general',
  unit_of_measure text not null default 'each', quantity_in_stock integer not null default 0,
  reorder_point integer not null default 5, unit_price numeric, brand text, sku text, preferred_vendor text,
  storage_location text, auto_reorder boolean not null default false, is_eco_friendly boolean not null default false,
  notes text, quantity_available integer generated always as (quantity_in_stock) stored,
  status text generated always as (case when quantity_in_stock > 0 then 'in_stock' else 'out_of_stock' end) stored,
  currency text
);

create table public.crewden_equipment_checkout (
  like app.people_record including all,
  equipment_name text not null check (trim(equipment_name) <> ''), employee_id uuid, employee_name text,
  department text, checkout_date date not null, expected_return_date date,
  equipment_type text not null default 'laptop', equipment_category text not null default 'it',
  condition_at_checkout text not null default 'good', checkout_purpose text not null default 'daily_use',
  asset_tag text, serial_number text, brand text, model text, checkout_location text, accessories_included text,
  replacement_cost numeric, insurance_covered boolean not null default false, notes text, actual_return_date date,
  is_lost boolean not null default false, lost_reported_date date, damage_reported boolean not null default false,
  currency text, status text not null default 'checked_out'
);

create table public.crewden_library_resources (
  like app.people_record including all,
  resource_title text not null check (trim(resource_title) <> ''), title text not null check (trim(title) <> ''),
  author text, publisher text, isbn text, resource_type text not null default 'book',
  category text not null default 'professional', format text not null default 'hardcover',
  total_copies integer not null default 1, available_copies integer not null default 1,
  loan_period_days integer not null default 14, is_digital boolean not null default false, notes text
);

create table public.crewden_fleet_management (
  like app.people_record including all,
  vehicle_name text not null check (trim(vehicle_name) <> ''), vehicle_type text not null default 'sedan',
  vehicle_category text not null default 'company', fuel_type text not null default 'gasoline', year integer,
  make text, model text, license_plate text, assigned_driver text, assigned_department text,
  gps_enabled boolean not null default false, notes text
);

create table public.crewden_vehicle_maintenance_logs (
  like app.people_record including all,
  log_title text not null check (trim(log_title) <> ''), maintenance_type text not null default 'preventive',
  maintenance_category text not null default 'mechanical', priority text not null default 'medium',
  service_provider_type text not null default 'in_house', scheduled_date date, estimated_cost numeric,
  service_provider text, technician_name text, symptoms_reported text, notes text, currency text
);

create table public.crewden_carpools (
  like app.people_record including all,
  carpool_name text not null check (trim(carpool_name) <> ''), employee_id uuid, driver_name text,
  driver_department text, carpool_type text not null default 'daily_commute',
  vehicle_type text not null default 'sedan', vehicle_fuel_type text not null default 'gasoline',
  total_seats integer not null default 4, available_seats integer not null default 3, cost_per_person numeric,
  departure_time time, return_time time, origin_address text, origin_city text, destination_address text,
  destination_city text, cost_sharing_enabled boolean not null default true,
  pet_friendly boolean not null default false, ac_available boolean not null default true, notes text,
  max_passengers integer generated always as (available_seats) stored, currency text
);

create table public.crewden_shuttle_services (
  like app.people_record including all,
  route_name text not null check (trim(route_name) <> ''),
  origin_location text not null check (trim(origin_location) <> ''),
  destination_location text not null check (trim(destination_location) <> ''), departure_time time not null,
  arrival_time time, service_type text not null default 'daily_commute', vehicle_type text not null default 'bus',
  frequency text not null default 'weekdays', vehicle_capacity integer not null default 40, driver_name text,
  is_accessible boolean not null default true, has_wifi boolean not null default false, notes text
);

create table public.crewden_commute_tracking (
  like app.people_record including all,
  entry_title text not null check (trim(entry_title) <> ''), employee_id uuid, employee_name text,
  employee_department text, transport_mode text not null default 'car_solo',
  commute_type text not null default 'regular', fuel_type text not null default 'gasoline', distance_km numeric,
  duration_min integer, origin_city text, destination_city text, green_commute boolean not null default false,
  notes text, commute_date date not null default current_date
);

create table public.crewden_meal_plans (
  like app.people_record including all,
  plan_name text not null check (trim(plan_name) <> ''), plan_type text not null default 'daily_lunch',
  meal_category text not null default 'regular', delivery_method text not null default 'catered',
  portion_size text not null default 'standard', cost_per_meal numeric,
  company_subsidy_percent integer not null default 100, delivery_time time, provider_name text,
  organic boolean not null default false, beverages_included boolean not null default true,
  dessert_included boolean not null default false, notes text, currency text
);

create table public.crewden_pet_policies (
  like app.people_record including all,
  policy_title text not null check (trim(policy_title) <> ''), employee_id uuid, employee_name text,
  employee_department text, pet_name text, pet_breed text, policy_type text not null default 'bring_pet',
  category text not null default 'dog', vaccination_status text not null default 'up_to_date',
  temperament_assessment text not null default 'friendly', leash_required boolean not null default true,
  microchipped boolean not null default false, spayed_neutered boolean not null default false, notes text
);

create table public.crewden_visitors (
  like app.people_record including all,
  visitor_name text not null check (trim(visitor_name) <> ''), employee_id uuid, host_name text, host_department text,
  visitor_type text not null default 'guest', purpose text not null default 'meeting',
  badge_type text not null default 'visitor', visitor_email text, visitor_company text, visitor_title text,
  building text, floor text, room text, nda_signed boolean not null default false,
  escort_required boolean not null default false, wifi_access_granted boolean not null default false,
  catering_required boolean not null default false, notes text, actual_check_in timestamptz,
  actual_check_out timestamptz, status text not null default 'expected'
);

create table public.crewden_badge_access_logs (
  like app.people_record including all,
  log_title text not null check (trim(log_title) <> ''), employee_id uuid, employee_name text, access_point text,
  access_result text not null default 'granted', access_type text not null default 'entry',
  access_point_type text not null default 'door', security_level text not null default 'standard',
  authentication_method text not null default 'badge_tap', badge_number text, building text, floor text,
  suspicious_activity boolean not null default false, notes text
);

create table public.crewden_company_events (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), start_date timestamptz not null, end_date timestamptz,
  event_type text not null default 'team_building', target_audience text not null default 'all',
  catering text not null default 'none', location text, meeting_link text, organizer_id uuid, max_attendees integer,
  budget numeric not null default 0, dress_code text, is_virtual boolean not null default false,
  all_day boolean not null default false, is_mandatory boolean not null default false, description text, notes text,
  currency text
);

create table public.crewden_notice_board (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), content text not null check (trim(content) <> ''),
  category text not null default 'general', priority text not null default 'normal',
  target_audience text not null default 'all', posted_by uuid, expires_at timestamptz,
  is_pinned boolean not null default false, requires_acknowledgment boolean not null default false,
  is_anonymous boolean not null default false, allow_comments boolean not null default true,
  tags text[] not null default '{}', notes text, views_count integer not null default 0,
  likes_count integer not null default 0, comments_count integer not null default 0,
  acknowledgment_count integer not null default 0, status text not null default 'draft'
);

create table public.crewden_suggestions (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), description text not null check (trim(description) <> ''),
  submitted_by uuid, category text not null default 'general', expected_impact text not null default 'medium',
  effort_estimate text not null default 'medium', estimated_savings numeric,
  is_anonymous boolean not null default false, notes text, currency text, status text not null default 'submitted'
);

create table public.crewden_committees (
  like app.people_record including all,
  name text not null check (trim(name) <> ''), committee_type text not null default 'standing',
  meeting_frequency text not null default 'monthly', chair_id uuid, vice_chair_id uuid, secretary_id uuid,
  max_members integer, budget_allocated numeric not null default 0, term_length_months integer, formation_date date,
  purpose text, is_mandatory boolean not null default false, requires_management_rep boolean not null default false,
  requires_employee_rep boolean not null default false, notes text, currency text
);

create table public.crewden_volunteering (
  like app.people_record including all,
  program_name text not null check (trim(program_name) <> ''), employee_id uuid, employee_name text,
  employee_department text, event_date date, organization_name text,
  organization_type text not null default 'nonprofit', cause_area text not null default 'community',
  activity_type text not null default 'hands_on', volunteer_type text not null default 'individual',
  frequency text not null default 'one_time', planned_hours numeric, hours_goal numeric, event_location text,
  notes text
);

create table public.crewden_reward_programs (
  like app.people_record including all,
  program_name text not null check (trim(program_name) <> ''), program_type text not null default 'points',
  category text not null default 'general', frequency text not null default 'ongoing',
  budget_total numeric not null default 0, budget_remaining numeric not null default 0, monetary_value numeric,
  points_per_reward integer not null default 0, sponsor_name text, reward_item text, description text,
  nomination_required boolean not null default false, approval_required boolean not null default false,
  is_public boolean not null default true, notes text, currency text
);

create table public.crewden_knowledge_base (
  like app.people_record including all,
  article_title text not null check (trim(article_title) <> ''), employee_id uuid, author_name text,
  author_department text, article_type text not null default 'article', category text not null default 'general',
  difficulty_level text not null default 'beginner', visibility text not null default 'all_employees',
  confidentiality_level text not null default 'internal', summary text, content text,
  compliance_required boolean not null default false, acknowledgment_required boolean not null default false,
  notes text
);

create table public.crewden_employee_handbooks (
  like app.people_record including all,
  handbook_title text not null check (trim(handbook_title) <> ''), handbook_type text not null default 'general',
  handbook_category text not null default 'company', audience text not null default 'all_employees',
  classification text not null default 'internal', author text, summary text,
  is_mandatory boolean not null default true, requires_acknowledgment boolean not null default true, notes text
);

create table public.crewden_engagement_results (
  like app.people_record including all,
  survey_name text not null check (trim(survey_name) <> ''), survey_type text not null default 'pulse',
  period text default to_char(current_date, 'YYYY-MM'), department text, total_eligible integer not null default 0,
  total_respondents integer not null default 0, overall_score numeric, enps_score integer,
  enps_promoters integer not null default 0, enps_passives integer not null default 0,
  enps_detractors integer not null default 0, satisfaction_score numeric, motivation_score numeric,
  leadership_score numeric, growth_score numeric, recognition_score numeric, worklife_balance_score numeric,
  compensation_score numeric, belonging_score numeric, top_strength text, top_opportunity text,
  anonymous boolean not null default true, notes text, period_date date not null default current_date,
  response_rate numeric generated always as (coalesce(round(total_respondents * 100.0 / nullif(total_eligible, 0), 2), 0)) stored
);

create table public.crewden_diversity (
  like app.people_record including all,
  metric_name text not null check (trim(metric_name) <> ''), category text not null default 'gender',
  period text default to_char(current_date, 'YYYY-MM'), dimension text, department text,
  total_headcount integer not null default 0, group_count integer not null default 0, target_percentage numeric,
  benchmark_percentage numeric, industry_average numeric, pay_equity_ratio numeric, inclusion_score numeric,
  initiative_name text, initiative_budget numeric not null default 0, notes text,
  period_date date not null default current_date,
  group_percentage numeric generated always as (coalesce(round(group_count * 100.0 / nullif(total_headcount, 0), 2), 0)) stored,
  gap_to_target numeric generated always as (round(coalesce(round(group_count * 100.0 / nullif(total_headcount, 0), 2), 0) - target_percentage, 2)) stored,
  currency text
);

create table public.crewden_company_kpis (
  like app.people_record including all,
  kpi_name text not null check (trim(kpi_name) <> ''), target_value numeric not null,
  current_value numeric not null default 0, category text not null default 'operational',
  unit text not null default 'number', measurement_period text not null default 'monthly',
  priority text not null default 'medium', owner_id uuid, weight numeric not null default 1,
  is_strategic boolean not null default false, description text, notes text
);

create table public.crewden_surveys_360 (
  like app.people_record including all,
  survey_name text not null check (trim(survey_name) <> ''), employee_id uuid, subject_name text,
  subject_department text, survey_type text not null default 'full_360', review_cycle text not null default 'annual',
  rating_scale text not null default '1_5', launch_date date, due_date date, subject_role text, subject_manager text,
  review_period text, is_anonymous boolean not null default true,
  include_self_assessment boolean not null default true, notes text
);

create table public.crewden_survey_templates (
  like app.people_record including all,
  template_name text not null check (trim(template_name) <> ''), survey_type text not null default 'engagement',
  category text not null default 'employee', target_audience text not null default 'all_employees',
  frequency text not null default 'quarterly', scoring_method text not null default 'likert_5',
  estimated_duration_minutes integer not null default 15, deadline_days integer not null default 14,
  is_anonymous boolean not null default true, is_mandatory boolean not null default false, template_description text,
  notes text
);

create table public.crewden_workforce_sentiment (
  like app.people_record including all,
  survey_name text not null check (trim(survey_name) <> ''), survey_type text not null default 'pulse',
  start_date date, target_audience text not null default 'all_employees', period text, department_filter text,
  overall_score numeric, happiness_score numeric, stress_score numeric, description text,
  anonymous boolean not null default true, notes text
);

create table public.crewden_mentorships (
  like app.people_record including all,
  program_name text not null check (trim(program_name) <> ''), mentor_id uuid, mentee_id uuid,
  program_type text not null default 'one_on_one', focus_area text not null default 'general',
  meeting_frequency text not null default 'biweekly', total_sessions_planned integer not null default 0,
  start_date date default current_date, end_date date, goals text, notes text
);

create table public.crewden_job_rotations (
  like app.people_record including all,
  target_role text not null check (trim(target_role) <> ''), employee_id uuid, employee_name text,
  emp_current_department text, rotation_type text not null default 'lateral',
  rotation_reason text not null default 'development', duration_weeks integer, planned_start_date date,
  emp_current_role text, target_department text, target_manager text, mentor_name text, objectives text,
  skills_to_develop text, is_permanent boolean not null default false, notes text, actual_start_date date,
  actual_end_date date, status text not null default 'planned'
);

create table public.crewden_secondments (
  like app.people_record including all,
  host_organization text not null check (trim(host_organization) <> ''), employee_id uuid, employee_name text,
  home_department text, secondment_type text not null default 'external',
  secondment_reason text not null default 'development', arrangement_type text not null default 'full_time',
  salary_responsibility text not null default 'home', duration_months integer, planned_start_date date, home_role text,
  host_department text, host_role text, host_country text, objectives text, skills_to_develop text,
  relocation_required boolean not null default false, visa_required boolean not null default false, notes text,
  actual_start_date date, actual_end_date date, status text not null default 'planned'
);

create table public.crewden_apprenticeships (
  like app.people_record including all,
  apprentice_name text not null check (trim(apprentice_name) <> ''), employee_id uuid,
  program_name text not null check (trim(program_name) <> ''), program_type text not null default 'standard',
  industry_sector text not null default 'technology', funding_source text not null default 'employer',
  duration_months integer, planned_start_date date, salary numeric, funding_amount numeric, apprentice_email text,
  trade_occupation text, qualification_name text, training_provider text, department text, assigned_mentor text,
  assigned_supervisor text, notes text, actual_start_date date, actual_end_date date, currency text,
  status text not null default 'planned'
);

create table public.crewden_internships (
  like app.people_record including all,
  intern_name text not null check (trim(intern_name) <> ''), employee_id uuid,
  internship_type text not null default 'summer', compensation_type text not null default 'paid', hourly_rate numeric,
  duration_weeks integer, planned_start_date date, planned_end_date date, intern_email text, university text,
  degree_program text, major text, graduation_year integer, department text, assigned_manager text,
  assigned_mentor text, project_title text, notes text, actual_start_date date, actual_end_date date, currency text,
  status text not null default 'planned'
);

create table public.crewden_sabbaticals (
  like app.people_record including all,
  employee_id uuid, employee_name text, employee_department text, sabbatical_type text not null default 'personal',
  pay_status text not null default 'unpaid', planned_start_date date, planned_end_date date, duration_weeks integer,
  years_of_service integer, budget_allocated numeric, employee_role text, purpose text, detailed_plan text,
  destination_country text, destination_city text, institution_name text, backup_person text, notes text,
  actual_start_date date, actual_end_date date, currency text, status text not null default 'requested'
);

create table public.crewden_probations (
  like app.people_record including all,
  employee_id uuid, start_date date not null, end_date date not null, probation_type text not null default 'initial',
  review_frequency text not null default 'monthly', supervisor_id uuid, mentor_id uuid,
  reviews_total integer not null default 3, goals_set integer not null default 0, notes text
);

create table public.crewden_peer_reviews (
  like app.people_record including all,
  employee_id uuid, reviewee_name text, reviewee_department text, reviewer_id uuid, reviewer_name text,
  reviewer_relationship text not null default 'peer', review_cycle text not null default 'annual',
  review_type text not null default 'standard', overall_rating numeric, collaboration_rating numeric,
  communication_rating numeric, reliability_rating numeric, technical_competence_rating numeric,
  initiative_rating numeric, teamwork_rating numeric, reviewee_role text, strengths_feedback text,
  improvement_feedback text, would_work_again boolean not null default true,
  is_anonymous boolean not null default false, notes text
);

create table public.crewden_competency_assessments (
  like app.people_record including all,
  employee_id uuid, employee_name text, department text, assessment_type text not null default 'annual',
  competency_framework text not null default 'general', overall_rating numeric, technical_score numeric,
  leadership_score numeric, communication_score numeric, teamwork_score numeric, problem_solving_score numeric,
  innovation_score numeric, adaptability_score numeric, competencies_assessed integer not null default 0,
  competencies_met integer not null default 0, competencies_exceeded integer not null default 0,
  competencies_below integer not null default 0, employee_role text, assessor_name text, strengths text,
  development_areas text, promotion_eligible boolean not null default false,
  salary_review_recommended boolean not null default false, notes text
);

create table public.crewden_succession_plans (
  like app.people_record including all,
  position_title text not null check (trim(position_title) <> ''), plan_type text not null default 'replacement',
  criticality text not null default 'high', risk_of_vacancy text not null default 'medium',
  vacancy_impact text not null default 'significant', readiness text not null default 'developing', department text,
  current_holder text, current_holder_tenure_years numeric, successor_name text, successor_current_role text,
  mentor_assigned text, interim_successor text, training_budget numeric not null default 0, development_gaps text,
  development_plan text, notes text, currency text
);

create table public.crewden_transfers (
  like app.people_record including all,
  employee_id uuid, transfer_type text not null default 'lateral', priority text not null default 'normal',
  effective_date date default current_date, from_department text, to_department text, from_position text,
  to_position text, from_location text, to_location text, salary_before numeric, salary_after numeric, reason text,
  relocation_package boolean not null default false, training_required boolean not null default false, notes text,
  salary_change_pct numeric generated always as (round((nullif(salary_after, 0) - salary_before) / nullif(salary_before, 0) * 100, 2)) stored,
  applied_at timestamptz, currency text
);

create table public.crewden_talent_pool (
  like app.people_record including all,
  candidate_name text not null check (trim(candidate_name) <> ''), source text not null default 'direct',
  target_level text not null default 'mid', remote_preference text not null default 'flexible', candidate_email text,
  candidate_phone text, current_company text, current_title text, current_location text, target_role text,
  target_department text, experience_years numeric, willing_to_relocate boolean not null default false, notes text
);

create table public.crewden_policy_tracker (
  like app.people_record including all,
  policy_name text not null check (trim(policy_name) <> ''), policy_version text not null default '',
  policy_type text not null default 'company', target_audience text not null default 'all',
  reminder_frequency text not null default 'weekly', published_by uuid, effective_date date default current_date,
  review_date date, grace_period_days integer not null default 14, document_url text, description text,
  is_mandatory boolean not null default true, requires_quiz boolean not null default false, notes text
);

create table public.crewden_policy_acknowledgments (
  like app.people_record including all,
  policy_name text not null check (trim(policy_name) <> ''), policy_version text not null default '',
  policy_type text not null default 'general', applies_to text not null default 'all_employees',
  reminder_frequency text not null default 'weekly', review_cycle text not null default 'annual', deadline date,
  total_required integer not null default 0, quiz_min_score numeric not null default 80, department text,
  regulatory_reference text, penalty_for_non_compliance text, escalation_contact text,
  requires_quiz boolean not null default false, requires_signature boolean not null default true,
  requires_manager_approval boolean not null default false, compliance_required boolean not null default true,
  notes text
);

create table public.crewden_inspections (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), inspection_type text not null default 'routine',
  frequency text not null default 'monthly', risk_level text not null default 'low', inspector_id uuid,
  co_inspector_id uuid, checklist_items integer not null default 0, inspection_date date default current_date,
  next_inspection_date date, location text, regulatory_body text, description text, notes text
);

create table public.crewden_workplace_safety_audits (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), audit_type text not null default 'general',
  priority text not null default 'medium', risk_level text not null default 'low', audit_date date, auditor_name text,
  department text, location text, area_inspected text, compliance_standards text[] not null default '{}',
  description text, notes text
);

create table public.crewden_employee_licenses (
  like app.people_record including all,
  license_name text not null check (trim(license_name) <> ''), employee_id uuid, employee_name text, department text,
  license_type text not null default 'professional', license_number text,
  renewal_frequency text not null default 'annual', issue_date date, expiry_date date,
  renewal_cost numeric not null default 0, issuing_authority text, issuing_country text, regulatory_body text,
  is_mandatory boolean not null default false, compliance_required boolean not null default false,
  is_verified boolean not null default false, continuing_education_required boolean not null default false,
  ce_hours_completed numeric, ce_hours_required numeric, notes text, currency text,
  status text not null default 'active'
);

create table public.crewden_access_requests (
  like app.people_record including all,
  request_for text not null check (trim(request_for) <> ''), employee_id uuid, requester_name text,
  requester_department text, justification text not null check (trim(justification) <> ''),
  request_type text not null default 'new_access', access_category text not null default 'system',
  access_level text not null default 'read', environment text not null default 'production',
  risk_level text not null default 'low', data_classification text not null default 'internal', system_name text,
  application_name text, request_for_department text, access_start_date date, access_end_date date,
  is_sensitive_data boolean not null default false, is_permanent boolean not null default false, notes text,
  request_number text, status text not null default 'submitted'
);

create table public.crewden_incident_reports (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), employee_id uuid, reporter_name text, reporter_department text,
  description text not null check (trim(description) <> ''), incident_date date not null, incident_time time,
  incident_type text not null default 'accident', severity text not null default 'minor', location_building text,
  location_area text, immediate_actions text, injuries_description text,
  medical_treatment_required boolean not null default false, notes text, report_number text,
  status text not null default 'reported'
);

create table public.crewden_workplace_incidents (
  like app.people_record including all,
  incident_title text not null check (trim(incident_title) <> ''), employee_id uuid, reporter_name text,
  reporter_department text, date_occurred date not null, time_occurred time,
  incident_type text not null default 'near_miss', severity text not null default 'minor',
  category text not null default 'safety', injury_type text not null default 'none', injured_person_name text,
  injury_body_part text, location text, building text, area text, incident_description text,
  first_aid_given boolean not null default false, medical_treatment_required boolean not null default false,
  notes text, date_reported date not null default current_date, incident_number text,
  status text not null default 'reported'
);

create table public.crewden_ergonomics (
  like app.people_record including all,
  employee_id uuid, employee_name text, employee_department text,
  workstation_type text not null default 'standard_desk', assessment_type text not null default 'initial',
  assessment_method text not null default 'in_person', primary_concern text not null default 'general',
  risk_category text not null default 'low', pain_level integer, pain_location text, symptoms_description text,
  employee_location text, building text, floor text, desk_id text, notes text, request_number text
);

create table public.crewden_emergency_drills (
  like app.people_record including all,
  drill_name text not null check (trim(drill_name) <> ''), scheduled_date date,
  drill_type text not null default 'fire', drill_category text not null default 'scheduled',
  severity_level text not null default 'moderate', drill_scope text not null default 'building',
  participants_expected integer not null default 0, location text, coordinator_name text, notes text
);

create table public.crewden_emergency_contacts (
  like app.people_record including all,
  contact_name text not null check (trim(contact_name) <> ''), employee_id uuid, employee_name text,
  employee_department text, entry_title text not null check (trim(entry_title) <> ''),
  contact_relationship text not null default 'spouse', contact_phone_primary text, contact_email text,
  contact_city text, employee_blood_type text not null default 'unknown',
  is_primary_contact boolean not null default true, is_medical_proxy boolean not null default false,
  knows_cpr boolean not null default false, notes text
);

create table public.crewden_grievance_appeals (
  like app.people_record including all,
  employee_id uuid, appellant_name text, appellant_department text, appeal_type text not null default 'standard',
  appeal_category text not null default 'decision', priority text not null default 'medium', appellant_role text,
  original_grievance_summary text, original_decision text, appeal_grounds text, appeal_statement text,
  desired_outcome text, is_confidential boolean not null default true,
  investigation_required boolean not null default false, notes text, status text not null default 'submitted'
);

create table public.crewden_grievance_mediations (
  like app.people_record including all,
  title text not null check (trim(title) <> ''), employee_id uuid, complainant_name text, complainant_department text,
  date_filed date, mediation_type text not null default 'formal', category text not null default 'interpersonal',
  mediator_type text not null default 'internal', severity text not null default 'medium',
  urgency text not null default 'normal', mediation_format text not null default 'in_person',
  confidentiality_level text not null default 'confidential', respondent_name text, respondent_department text,
  mediator_name text, hr_representative text, description text, notes text, status text not null default 'open'
);

create table public.crewden_payroll_adjustments (
  like app.people_record including all,
  employee_id uuid, employee_name text, department text, adjustment_type text not null default 'bonus',
  amount numeric not null, currency text, effective_date date, category text not null default 'compensation',
  calculation_method text not null default 'fixed', percentage numeric, tax_treatment text not null default 'taxable',
  is_taxable boolean not null default true, is_recurring boolean not null default false, recurrence_frequency text,
  cost_center text, description text, justification text, notes text, status text not null default 'pending'
);

create table public.crewden_relocation_packages (
  like app.people_record including all,
  employee_id uuid, employee_name text, department text, relocation_type text not null default 'domestic',
  tier text not null default 'standard', policy_type text not null default 'lump_sum', effective_date date,
  origin_city text, origin_country text not null default '', destination_city text,
  destination_country text not null default '', job_title text, currency text, total_budget numeric not null default 0,
  remaining_amount numeric not null default 0, moving_allowance numeric not null default 0,
  temporary_housing_allowance numeric not null default 0, household_goods_shipping numeric not null default 0,
  travel_allowance numeric not null default 0, tax_gross_up boolean not null default false,
  spouse_career_assistance boolean not null default false, visa_immigration_support boolean not null default false,
  notes text
);

create table public.crewden_contractor_management (
  like app.people_record including all,
  contractor_name text not null check (trim(contractor_name) <> ''), company_name text,
  contractor_type text not null default 'individual', contractor_category text not null default 'general',
  contract_type text not null default 'fixed_price', hourly_rate numeric, email text, phone text, department text,
  nda_signed boolean not null default false, notes text, currency text
);

alter table public.crewden_applicants add foreign key (job_posting_id) references public.crewden_job_postings (id) on delete cascade;
create index on public.crewden_applicants (job_posting_id);
alter table public.crewden_job_postings add foreign key (department_id) references public.crewden_departments (id) on delete set null;
alter table public.crewden_training_enrollments add foreign key (course_id) references public.crewden_training_courses (id) on delete cascade;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.guard_pay_of_hr();

create or replace function app.plan_people_day(p_workspace_id uuid) returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('crewden-daily', jsonb_build_object('workspace_id', p_workspace_id),
    (current_date + 1)::timestamptz, format('%s %s', p_workspace_id, current_date + 1))
  where exists (select from public.workspaces where id = p_workspace_id)
$$;

create or replace function app.tell_person(p_workspace_id uuid, p_users uuid[], p_title text, p_detail text, p_place text) returns void
language sql security definer set search_path = '' as $$
  insert into public.crewden_notifications (workspace_id, user_id, title, detail, place)
  select distinct p_workspace_id, id, p_title, p_detail, p_place from unnest(p_users) id where id is not null
$$;

create or replace function app.hr_of(p_workspace_id uuid) returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(user_id), '{}') from (
    select user_id from public.workspace_members where workspace_id = p_workspace_id and app.role_rank(role) >= 3
    union select user_id from public.crewden_roles where workspace_id = p_workspace_id) u
$$;

create or replace function app.account_of(p_employee_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select coalesce(e.account_id, (
    select u.id from auth.users u join public.workspace_members m on m.user_id = u.id and m.workspace_id = e.workspace_id
    where lower(u.email) = lower(trim(e.email)) and u.email_confirmed_at > u.created_at + interval '1 second'))
  from public.crewden_employees e where e.id = p_employee_id
$$;

create or replace function app.people_papers(p_workspace_id uuid) returns table (employee_id uuid, what text, day date, place text)
language sql stable security definer set search_path = '' as $$
  select employee_id, title, expiry_date, 'papers/complianceRecords' from public.crewden_compliance where workspace_id = p_workspace_id
  union all select employee_id, certification_name, expiry_date, 'training/certifications' from public.crewden_certifications where workspace_id = p_workspace_id
  union all select employee_id, license_name, expiry_date, 'papers/licences' from public.crewden_employee_licenses where workspace_id = p_workspace_id
  union all select employee_id, replace(document_type, '_', ' ') || ' ' || document_number, expiry_date, 'papers/visas' from public.crewden_visas where workspace_id = p_workspace_id
  union all select employee_id, 'ID card ' || card_number, expiry_date, 'papers/idCards' from public.crewden_id_cards where workspace_id = p_workspace_id and is_active
  union all select employee_id, title, end_date, 'contracts/contracts' from public.crewden_contracts where workspace_id = p_workspace_id
$$;

create or replace function public.crewden_daily(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v record;
  t public.crewden_transfers;
begin
  for t in select * from public.crewden_transfers where workspace_id = p_workspace_id and applied_at is null and effective_date <= current_date and employee_id is not null
  loop perform app.apply_transfer(t); end loop;
  update public.crewden_employees e set salary = app.salary_on(e.id, current_date)
  where workspace_id = p_workspace_id and id in (select employee_id from public.crewden_salaries where workspace_id = p_workspace_id and from_day > current_date - 40)
    and salary is distinct from app.salary_on(e.id, current_date);
  update public.crewden_employees set employment_status = leaves_as
  where workspace_id = p_workspace_id and leaves_as is not null and termination_date < current_date and employment_status <> leaves_as;
  update public.crewden_compliance set status = case when expiry_date < current_date then 'expired' else 'expiring_soon' end
  where workspace_id = p_workspace_id and status = any ('{valid,expiring_soon}') and expiry_date <= current_date + reminder_days
    and status <> case when expiry_date < current_date then 'expired' else 'expiring_soon' end;
  update public.crewden_employee_licenses set status = 'expired' where workspace_id = p_workspace_id and status = 'active' and expiry_date < current_date;

  for v in
    select p.*, e.first_name || ' ' || e.last_name as name from app.people_papers(p_workspace_id) p join public.crewden_employees e on e.id = p.employee_id
    where p.day - current_date = any ('{30,7,1}') and e.employment_status <> all ('{terminated,resigned}')
  loop
    perform app.tell_person(p_workspace_id, array[app.account_of(v.employee_id)], format('%s ends on %s', v.what, to_char(v.day, 'FMDD FMMonth')), 'Yours', v.place);
    perform app.tell_person(p_workspace_id, array_remove(app.hr_of(p_workspace_id), app.account_of(v.employee_id)),
      format('%s of %s ends on %s', v.what, v.name, to_char(v.day, 'FMDD FMMonth')), null, v.place);
  end loop;
  perform app.plan_people_day(p_workspace_id);
end $$;

select app.offer('public.crewden_daily(uuid)', 'service_role');

create or replace function app.tell_request() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_new constant jsonb := to_jsonb(new);
begin
  if (v_new ->> tg_argv[0])::uuid = any (app.my_people()) then
    perform app.tell_person(new.workspace_id, array_remove(app.hr_of(new.workspace_id), auth.uid()), format('%s: %s asks', tg_argv[1],
      (select first_name || ' ' || last_name from public.crewden_employees where id = (v_new ->> tg_argv[0])::uuid)), v_new ->> tg_argv[2], tg_argv[3]);
  end if;
  return null;
end $$;

create or replace function app.tell_decision() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_new constant jsonb := to_jsonb(new);
begin
  perform app.tell_person(new.workspace_id, array_remove(array[app.account_of((v_new ->> tg_argv[0])::uuid)], auth.uid()),
    format('%s: %s', tg_argv[1], replace(new.status, '_', ' ')), v_new ->> tg_argv[2], tg_argv[3]);
  return null;
end $$;

create or replace function app.tell_equity_of_people() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_gone constant text[] := array['terminated', 'resigned'];
  v_leaves constant boolean := new.employment_status = any (v_gone) or new.leaves_as is not null;
  v_left constant boolean := tg_op = 'UPDATE' and (old.employment_status = any (v_gone) or old.leaves_as is not null);
  v_last_day constant date := case when v_leaves then coalesce(new.termination_date, current_date) end;
  v_holder public.sharewick_shareholders;
  v_company uuid;
begin
  if v_leaves and tg_op = 'UPDATE' and new.sharewick_shareholder_id is not null then
    update public.sharewick_option_grants set termination_date = v_last_day
    where shareholder_id = new.sharewick_shareholder_id and archived_at is null
      and (termination_date is null or termination_date = old.termination_date) and termination_date is distinct from v_last_day;
  end if;
  if v_leaves and v_left then
    update public.sharewick_crewden_sync_events set payload = payload || jsonb_build_object('termination_date', v_last_day)
    where employee_id = new.id and status = 'pending' and event_type = 'termination_pte';
    return new;
  elsif tg_op = 'INSERT' and (v_leaves or new.hire_date < current_date - 90) then
    -- Whoever has been here for years is no news.
    return new;
  elsif tg_op = 'UPDATE' and not v_leaves and not v_left then
    return new;
  elsif v_left then
    -- They stay after all, or are back.
    update public.sharewick_crewden_sync_events set status = 'dismissed', resolved_at = now()
    where employee_id = new.id and status = 'pending' and event_type = 'termination_pte';
    if old.employment_status <> all (v_gone) then
      update public.sharewick_option_grants set termination_date = null
      where shareholder_id = new.sharewick_shareholder_id and archived_at is null and termination_date = old.termination_date;
      return new;
    end if;
  end if;

  -- A link may name any id; only holders of the same workspace are told about.
  select h.* into v_holder from public.sharewick_shareholders h
  join public.sharewick_companies c on c.id = h.company_id
  where h.id = new.sharewick_shareholder_id and c.workspace_id = new.workspace_id;
  -- Without a link the company is only clear where the workspace has just one.
  select coalesce(v_holder.company_id, case when count(*) = 1 then (array_agg(c.id))[1] end) into v_company
  from public.sharewick_companies c where c.workspace_id = new.workspace_id;

  insert into public.sharewick_crewden_sync_events (
    workspace_id, company_id, event_type, shareholder_id, employee_id, payload)
  values (
    new.workspace_id, v_company, case when v_leaves then 'termination_pte' else 'new_hire' end, v_holder.id, new.id,
    jsonb_build_object(
      'employee_name', new.first_name || ' ' || new.last_name,
      'job_title', new.job_title,
      'email', new.email,
      'hire_date', new.hire_date,
      'termination_date', v_last_day,
      'employment_status', new.employment_status,
      'shareholder_name', v_holder.name
    )
  );
  return new;
end $$;

create or replace function app.guard_people() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_old constant jsonb := case when tg_op = 'UPDATE' then to_jsonb(old) else '{}' end;
  v_changed constant text[] := array(
    select key from jsonb_each(to_jsonb(new)) n where n.value is distinct from coalesce(v_old -> n.key, 'null') and key <> 'updated_at');
  v_pays constant boolean := new.workspace_id = any (app.my_pay_workspaces('payroll.edit'));
  v_is_admin constant boolean := new.workspace_id = any (app.my_workspaces('admin'));
begin
  if new.workspace_id <> all (app.my_hr_workspaces()) and not v_changed <@ '{sharewick_shareholder_id,salary}' then
    raise exception 'People are looked after by HR.' using errcode = '42501';
  elsif 'salary' = any (v_changed) and not v_pays then
    raise exception 'Your role doesn''t allow you to change what people earn.' using errcode = '42501';
  elsif tg_op = 'UPDATE' and new.id = any (app.my_judged_people())
    and not v_changed <@ '{phone,avatar_url,date_of_birth,gender,nationality,skills,sharewick_shareholder_id}' then
    raise exception 'This is your own record. Somebody else in HR changes it.' using errcode = '42501';
  -- Accounts belong to addresses: under a colleague's, someone would pass for them.
  elsif tg_op = 'UPDATE' and 'email' = any (v_changed) and (app.is_on_payroll(new.id) or old.salary is not null) and not v_pays then
    raise exception 'Payroll knows % by this address. Ask whoever looks after pay to change it.', new.first_name using errcode = '42501';
  elsif 'account_id' = any (v_changed) and not v_is_admin then
    raise exception 'Only an admin can say whose account this is.' using errcode = '42501';
  elsif 'leaves_as' = any (v_changed) then
    raise exception 'Use "Last day" for whoever leaves.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.keep_people_apart() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if trim(new.email) <> '' and (tg_op = 'INSERT' or lower(trim(new.email)) is distinct from lower(trim(old.email))) then
    perform pg_advisory_xact_lock(hashtextextended(new.workspace_id || lower(trim(new.email)), 0));
    if exists (select from public.crewden_employees where workspace_id = new.workspace_id and lower(trim(email)) = lower(trim(new.email)) and id <> new.id) then
      raise exception 'Somebody with the address % is here already.', trim(new.email) using errcode = '23505';
    end if;
  end if;
  if new.department_id is not null and (tg_op = 'INSERT' or new.department_id is distinct from old.department_id)
    and not exists (select from public.crewden_departments where id = new.department_id and workspace_id = new.workspace_id) then
    raise exception 'This department no longer exists.' using errcode = '23503';
  end if;
  if new.manager_id is not null and (tg_op = 'INSERT' or new.manager_id is distinct from old.manager_id) then
    perform pg_advisory_xact_lock(hashtextextended('managers ' || new.workspace_id, 0));
    if not exists (select from public.crewden_employees where id = new.manager_id and workspace_id = new.workspace_id) and new.manager_id <> new.id then
      raise exception 'This manager no longer exists.' using errcode = '23503';
    elsif exists (
      with recursive above (id) as (
        select new.manager_id union select e.manager_id from above a join public.crewden_employees e on e.id = a.id where e.manager_id is not null)
      select from above where id = new.id
    ) then
      raise exception '% would be their own manager, by way of others.', new.first_name using errcode = '23514';
    end if;
  end if;
  return new;
end $$;

create or replace function app.tie_payroll() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_employees e set crewden_id = known.person
  from (
    select distinct on (e.company_id, a.id) e.id, a.id as person
    from added a join public.ledgra_companies c on c.workspace_id = a.workspace_id
    join public.ledgra_employees e on e.company_id = c.id and e.crewden_id is null and lower(trim(e.email)) = lower(trim(a.email))
    where trim(a.email) <> '' order by e.company_id, a.id, e.created_at, e.id
  ) known where e.id = known.id;
  perform app.plan_people_day(workspace_id) from (select distinct workspace_id from added) w;
  return null;
end $$;

create or replace function app.require_hr(p_employee_id uuid) returns public.crewden_employees
language plpgsql security definer set search_path = '' as $$
declare e public.crewden_employees;
begin
  select * into e from public.crewden_employees where id = p_employee_id and workspace_id = any (app.my_hr_workspaces()) for update;
  if e.id is null then raise exception 'This person is not here, or not yours to change.' using errcode = '42501'; end if;
  if e.id = any (app.my_judged_people()) then
    raise exception 'This is your own record. Somebody else in HR changes it.' using errcode = '42501';
  end if;
  return e;
end $$;

create or replace function app.let_go(p_employee_id uuid, p_last_day date, p_status text) returns void
language sql security definer set search_path = '' as $$
  update public.crewden_employees set termination_date = p_last_day, leaves_as = p_status,
    employment_status = case when p_last_day < current_date then p_status else employment_status end
  where id = p_employee_id
$$;

create or replace function public.crewden_leave(p_employee_id uuid, p_last_day date, p_status text default 'resigned') returns void
language plpgsql security definer set search_path = '' as $$
declare e constant public.crewden_employees := app.require_hr(p_employee_id);
begin
  if p_last_day is null or p_last_day < e.hire_date then
    raise exception 'The last day comes after the first one.' using errcode = '23514';
  elsif p_status <> all ('{resigned,terminated}') then
    raise exception 'Somebody resigns or is terminated.' using errcode = '22023';
  end if;
  perform app.let_go(e.id, p_last_day, p_status);
end $$;

select app.offer('public.crewden_leave(uuid,date,text)', 'authenticated');

create or replace function public.crewden_return(p_employee_id uuid, p_first_day date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare e constant public.crewden_employees := app.require_hr(p_employee_id);
begin
  if e.employment_status <> all ('{terminated,resigned}') then
    update public.crewden_employees set termination_date = null, leaves_as = null where id = e.id;
  elsif p_first_day is null or p_first_day <= e.termination_date then
    raise exception 'Say on which day they return: after their last one.' using errcode = '23514';
  else
    -- The last day stays: one before the first day is from an earlier time here.
    update public.crewden_employees set employment_status = 'active', leaves_as = null, hire_date = p_first_day where id = e.id;
  end if;
end $$;

select app.offer('public.crewden_return(uuid,date)', 'authenticated');

create or replace function app.follow_separation() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.last_working_date is not null and new.employee_id is not null
    and (tg_op = 'INSERT' or new.last_working_date is distinct from old.last_working_date) then
    perform app.let_go(new.employee_id, new.last_working_date,
      case when new.separation_type = any ('{resignation,retirement,mutual}') then 'resigned' else 'terminated' end);
  end if;
  return null;
end $$;

create or replace function public.crewden_hire(p_workspace_id uuid, p_person jsonb, p_applicant_id uuid default null, p_salary numeric default null) returns uuid
language plpgsql set search_path = '' as $$
declare v_id uuid;
begin
  perform app.require_keys(p_person, '{first_name,last_name,email,phone,job_title,department_id,manager_id,employment_type,employment_status,hire_date}');
  insert into public.crewden_employees (workspace_id, first_name, last_name, email, phone, job_title, department_id, manager_id,
    employment_type, employment_status, hire_date)
  select p_workspace_id, first_name, last_name, nullif(trim(email), ''), phone, job_title, department_id, manager_id,
    coalesce(employment_type, 'full_time'), coalesce(employment_status, 'active'), hire_date
  from jsonb_populate_record(null::public.crewden_employees, p_person) returning id into v_id;
  if p_applicant_id is not null then
    update public.crewden_applicants set stage = 'hired', employee_id = v_id where id = p_applicant_id and workspace_id = p_workspace_id and employee_id is null;
    if not found then raise exception 'This applicant was hired already, or is gone.' using errcode = 'PT409'; end if;
  end if;
  if p_salary is not null then perform public.crewden_set_salary(v_id, p_salary, coalesce((p_person ->> 'hire_date')::date, current_date)); end if;
  return v_id;
end $$;

select app.offer('public.crewden_hire(uuid,jsonb,uuid,numeric)', 'authenticated');

create or replace function public.crewden_directory(p_workspace_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v_is_hr constant boolean := p_workspace_id = any (app.my_hr_workspaces());
begin
  if p_workspace_id <> all (app.my_workspaces()) then return '[]'; end if;
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', id, 'first_name', first_name, 'last_name', last_name, 'email', email, 'phone', phone,
      'job_title', job_title, 'department_id', department_id, 'manager_id', manager_id, 'avatar_url', avatar_url, 'employment_type', employment_type)
      || case when v_is_hr then jsonb_build_object('employment_status', employment_status, 'hire_date', hire_date,
        'termination_date', termination_date, 'leaves_as', leaves_as) else '{}' end order by first_name, last_name, id), '[]')
    from public.crewden_employees where workspace_id = p_workspace_id and (v_is_hr or employment_status <> all ('{terminated,resigned}')));
end $$;

select app.offer('public.crewden_directory(uuid)', 'authenticated');

create or replace function public.crewden_person(p_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  e public.crewden_employees;
  v_is_own constant boolean := p_id = any (app.my_people());
  v_hidden text[] := '{}';
begin
  select * into e from public.crewden_employees where id = p_id;
  if not v_is_own and coalesce(e.workspace_id <> all (app.my_hr_workspaces()), true) then return null; end if;
  if e.workspace_id <> all (app.my_hr_workspaces()) or p_id = any (app.my_judged_people()) then v_hidden := '{notes,account_id,leaves_as}'; end if;
  if not v_is_own and e.workspace_id <> all (app.my_pay_workspaces('payroll.view')) then v_hidden := v_hidden || '{salary}'; end if;
  return to_jsonb(e) - v_hidden;
end $$;

select app.offer('public.crewden_person(uuid)', 'authenticated');

create or replace function app.protect_people(
  p_table regclass, p_right text, p_people text[], p_completes jsonb default '{}', p_seen text default 'true', p_others text[] default '{}'
) returns void language plpgsql set search_path = '' as $$
declare
  v_column text;
  v_here constant text := 'workspace_id = any ((select app.my_workspaces())::uuid[])';
  v_hr constant text := format('workspace_id = any ((select %s)::uuid[])', case
    when p_right = any ('{cases,private}') then 'app.my_case_workspaces()' when p_right = 'pay' then 'app.my_pay_workspaces(''payroll.edit'')'
    else 'app.my_hr_workspaces()' end);
  v_first constant text := p_people[1];
  -- Without a person in it, a record is about nobody.
  v_mine constant text := coalesce((select string_agg(format('%I = any ((select app.my_people())::uuid[])', c), ' or ') from unnest(p_people) c), 'false');
  v_own constant text := case when v_first is null then 'false' else format('%I = any ((select app.my_people())::uuid[])', v_first) end;
  v_decides constant text := v_hr || case when v_first is null then ''
    else format(' and coalesce(%I <> all ((select app.my_judged_people())::uuid[]), true)', v_first) end;
  v_read text;
  v_add text;
  v_change text;
begin
  perform app.lock_table(p_table);
  perform app.keep_in_workspace(p_table);
  perform app.touches(p_table);
  execute format('alter table %s add foreign key (workspace_id) references public.workspaces (id) on delete cascade', p_table);
  execute format('create index on %s (workspace_id, created_at desc, id)', p_table);
  -- People of the same workspace only. A record outlives whoever it names.
  foreach v_column in array p_people || p_others loop
    execute format('alter table %1$s add foreign key (%2$I, workspace_id) references public.crewden_employees (id, workspace_id) on delete set null (%2$I)',
      p_table, v_column);
    execute format('create index on %s (%I, created_at desc) where %2$I is not null', p_table, v_column);
  end loop;
  execute format('create trigger complete before insert or update on %s for each row execute function app.complete_people_record(%L, %L, %L)',
    p_table, p_completes, p_right, v_first);

  v_read := case p_right
    when 'shared' then v_here when 'booked' then v_here
    when 'notices' then format('%s and status = ''published'' or %s', v_here, v_hr)
    when 'hr' then v_decides
    when 'cases' then format('%s or created_by = (select auth.uid())', v_decides)
    when 'pay' then format('workspace_id = any ((select app.my_pay_workspaces(''payroll.view''))::uuid[]) or %s', v_mine)
    else format('%s or (%s) and %s', v_hr, v_mine, p_seen) end;
  v_add := case
    when p_right = any ('{booked,own,private,asked,cases}') then format('%s or %s', v_decides, v_own)
    when p_right = 'given' then format('%s or %I = any ((select app.my_people())::uuid[])', v_decides, p_people[2])
    else v_decides end;
  if p_completes ? 'author' then
    -- Column by column, so that nobody compares in which transaction a record was written.
    perform app.hide_columns(p_table, '');
    v_read := v_read || ' or is_anonymous and app.wrote_unnamed(id)';
    v_add := v_add || ' or is_anonymous and app.wrote_unnamed(id)';
  end if;
  v_change := case
    when p_right = any ('{booked,own,private}') then format('%s or %s', v_decides, v_own)
    when p_right = 'asked' then format('%s or %s and status = %L', v_decides, v_own, p_completes #>> '{decided,status}')
    else v_decides end;
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, v_read);
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, v_add);
  execute format('create policy change on %s for update to authenticated using (%s)', p_table, v_change);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, v_change);
  insert into app.people_kinds select relname, p_right, p_people, p_seen from pg_class where oid = p_table;
end $$;

create or replace function public.crewden_records_of(p_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_workspace constant uuid := (select workspace_id from public.crewden_employees where id = p_id);
  v_is_own constant boolean := p_id = any (app.my_people());
  v_is_judged constant boolean := p_id = any (app.my_judged_people());
  v_open constant text[] := array(
    select unnest('{held,own,asked,given,booked,shared,hr}'::text[]) where v_workspace = any (app.my_hr_workspaces())
    union all select unnest('{private,cases}'::text[]) where v_workspace = any (app.my_case_workspaces())
    union all select 'pay' where v_workspace = any (app.my_pay_workspaces('payroll.view')));
  k record;
  v_count int;
  v_counts jsonb := '{}';
begin
  for k in select * from app.people_kinds where people <> '{}' loop
    continue when v_is_judged and k.owner_right = any ('{hr,cases}');
    continue when k.owner_right <> all (v_open) and not (v_is_own and k.owner_right <> all ('{hr,cases}'));
    execute format('select count(*) from public.%I where (%s) and (%s)', k.name,
      (select string_agg(format('%I = $1', c), ' or ') from unnest(k.people) c), case when k.owner_right = any (v_open) then 'true' else k.seen end)
    into v_count using p_id;
    if v_count > 0 then v_counts := v_counts || jsonb_build_object(k.name, v_count); end if;
  end loop;
  return v_counts;
end $$;

select app.offer('public.crewden_records_of(uuid)', 'authenticated');

create or replace function app.complete_people_record() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_completes constant jsonb := tg_argv[0];
  v_right constant text := tg_argv[1];
  v_new jsonb := to_jsonb(new);
  v_old constant jsonb := case when tg_op = 'UPDATE' then to_jsonb(old) else '{}' end;
  v_person constant uuid := (v_new ->> tg_argv[2])::uuid;
  v_is_asked constant boolean := auth.uid() is not null and v_completes ? 'decided';
  v_decides boolean;
  v record;
  v_set jsonb := '{}';
begin
  for v in select key, value from jsonb_each(v_completes -> 'names') loop
    if v_new -> v.key is distinct from v_old -> v.key and v_new ->> v.key is not null then
      select v_set || jsonb_build_object(v.value ->> 0, e.first_name || ' ' || e.last_name)
        || case when v.value ->> 1 is null then '{}'::jsonb else jsonb_build_object(v.value ->> 1, d.name) end into v_set
      from public.crewden_employees e left join public.crewden_departments d on d.id = e.department_id where e.id = (v_new ->> v.key)::uuid;
    end if;
  end loop;
  if v_new ? 'currency' and v_new ->> 'currency' is null then
    v_set := v_set || jsonb_build_object('currency', app.people_currency(new.workspace_id));
  end if;
  for v in select key, value #>> '{}' as value from jsonb_each(v_completes -> 'reference') loop
    v_set := v_set || jsonb_build_object(v.key, case tg_op when 'UPDATE' then v_old ->> v.key else app.next_people_reference(v.value) end);
  end loop;
  for v in select key from jsonb_array_elements_text(v_completes -> 'times') key loop
    if v_new ->> v.key is not null and v_new -> v.key is distinct from v_old -> v.key then
      v_set := v_set || jsonb_build_object(v.key, case when v.key like '%\_date' then to_jsonb(current_date) else to_jsonb(now()) end);
    end if;
  end loop;
  if v_is_asked then
    v_decides := new.workspace_id = any (case v_right when 'cases' then app.my_case_workspaces() else app.my_hr_workspaces() end)
      and coalesce(v_person <> all (app.my_judged_people()), true);
    if not v_decides then
      select v_set || coalesce(jsonb_object_agg(key, case when tg_op = 'UPDATE' then v_old -> key when value = '"today"' then to_jsonb(current_date) else value end), '{}')
      into v_set from jsonb_each(v_completes -> 'decided');
    end if;
  end if;
  if v_new ? 'approved_by' and v_new ->> 'status' = 'approved' and v_old ->> 'status' <> 'approved' then
    v_set := v_set || jsonb_build_object('approved_by', (select coalesce(display_name, email) from public.profiles where user_id = auth.uid()));
  end if;
  if v_completes ? 'author' then v_set := v_set || app.unname(new.id, v_new, v_old, v_completes ->> 'author'); end if;
  return case when v_set = '{}' then new else jsonb_populate_record(new, v_set) end;
end $$;

create or replace function app.unname(p_id uuid, p_new jsonb, p_old jsonb, p_column text) returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  if p_old <> '{}' then
    return jsonb_build_object('is_anonymous', p_old -> 'is_anonymous', 'created_at', p_old -> 'created_at',
      'updated_at', date_trunc('day', now(), 'UTC'))
      || case when (p_old ->> 'is_anonymous')::boolean then jsonb_build_object(p_column, null, 'created_by', null) else '{}' end;
  end if;
  if not (p_new ->> 'is_anonymous')::boolean then
    return jsonb_build_object('created_at', date_trunc('day', now(), 'UTC'), 'updated_at', date_trunc('day', now(), 'UTC'));
  end if;
  if auth.uid() is not null and coalesce((p_new ->> p_column)::uuid <> all (app.my_people()), true)
    and (p_new ->> 'workspace_id')::uuid <> all (app.my_case_workspaces() || app.my_hr_workspaces()) then
    raise exception 'This can only be written by somebody who works here.' using errcode = '42501';
  end if;
  insert into app.unnamed_authors (record_id, user_id) values (p_id, auth.uid());
  return jsonb_build_object(p_column, null, 'created_by', null, 'created_at', date_trunc('day', now(), 'UTC'),
    'updated_at', date_trunc('day', now(), 'UTC')) || case when p_new ? 'reviewer_name' then '{"reviewer_name": null}'::jsonb else '{}' end;
end $$;

create or replace function app.wrote_unnamed(p_id uuid) returns boolean language sql volatile security definer set search_path = '' as $$
  select exists (select from app.unnamed_authors where record_id = p_id and user_id = auth.uid())
$$;

create or replace function app.next_people_reference(p_prefix text) returns text language plpgsql volatile set search_path = '' as $$
declare
  v_left bigint := extract(epoch from clock_timestamp()) * 1000;
  v_text text := '';
begin
  while v_left > 0 loop
    v_text := substr('0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ', (v_left % 36)::int + 1, 1) || v_text;
    v_left := v_left / 36;
  end loop;
  return p_prefix || '-' || v_text;
end $$;

create or replace function app.sum_timesheet() returns trigger language plpgsql set search_path = '' as $$
begin
  new.total_hours := coalesce((select sum((day ->> 'hours')::numeric) from jsonb_array_elements(app.list(new.entries)) day), 0);
  new.billable_hours := new.total_hours;
  new.overtime_hours := greatest(new.total_hours - 40, 0);
  return new;
end $$;

create or replace function app.refuse_second_enrolment() returns trigger language plpgsql set search_path = '' as $$
begin
  if exists (select from public.crewden_training_enrollments where course_id = new.course_id and employee_id = new.employee_id and id <> new.id) then
    raise exception 'Already enrolled' using errcode = '23505';
  end if;
  return new;
end $$;

create or replace function app.follow_driver() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.status = 'available' and tg_op = 'UPDATE' and old.status = 'assigned' then new.assigned_to := null; end if;
  if new.status = 'assigned' and new.assigned_to is null then new.status := 'available'; end if;
  if new.status = 'available' and new.assigned_to is not null then new.status := 'assigned'; end if;
  new.current_value := coalesce(new.current_value, new.purchase_cost);
  return new;
end $$;

create or replace function app.follow_holder() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.assigned_to is distinct from (case when tg_op = 'UPDATE' then old.assigned_to end) then
    new.assigned_at := case when new.assigned_to is not null then now() end;
    new.status := case when new.assigned_to is not null then 'assigned' else 'available' end;
  end if;
  return new;
end $$;

create or replace function app.note_variables() returns trigger language plpgsql set search_path = '' as $$
begin
  new.variables := coalesce((select jsonb_agg(word[1] order by n) from regexp_matches(new.content, '\{\{[A-Za-z0-9_]+\}\}', 'g') with ordinality m (word, n)), '[]');
  return new;
end $$;

create or replace function app.note_followup() returns trigger language plpgsql set search_path = '' as $$
begin
  new.needs_followup := new.mood_score <= 2 or new.stress_level >= 4;
  return new;
end $$;

create or replace function app.refuse_double_booking() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_new constant jsonb := to_jsonb(new);
  v_place constant text := app.name_key(coalesce(v_new ->> 'room_name', v_new ->> 'amenity_name', v_new ->> 'space_name', v_new ->> 'desk_name'));
  v_day constant date := coalesce(v_new ->> 'booking_date', v_new ->> 'reservation_date')::date;
  v_from constant timestamp := case when tg_table_name = 'crewden_room_bookings' then (v_new ->> 'start_time')::timestamp else v_day + coalesce((v_new ->> 'start_time')::time, '0:00') end;
  v_until constant timestamp := case when tg_table_name = 'crewden_room_bookings' then (v_new ->> 'end_time')::timestamp else v_day + coalesce((v_new ->> 'end_time')::time, '24:00') end;
  v_taken text;
begin
  if coalesce(v_place, '') = '' or v_from is null or v_new ->> 'status' = any ('{cancelled,no_show}') then return new; end if;
  perform pg_advisory_xact_lock(hashtextextended(new.workspace_id || v_place, 0));
  select title into v_taken from (
    select id, app.name_key(room_name) as place, start_time as from_time, end_time as until_time, booking_title as title from public.crewden_room_bookings where workspace_id = new.workspace_id
    union all
    select id, app.name_key(amenity_name), booking_date + start_time, booking_date + end_time, coalesce(purpose, amenity_name) from public.crewden_amenity_bookings
    where workspace_id = new.workspace_id and status <> all ('{cancelled,no_show}')
    union all
    select id, app.name_key(space_name), reservation_date + coalesce(start_time, '0:00'), reservation_date + coalesce(end_time, '24:00'), reservation_title
    from public.crewden_workspace_reservations where workspace_id = new.workspace_id
    union all
    select id, app.name_key(desk_name), booking_date + time '0:00', booking_date + time '24:00', booking_title
    from public.crewden_desk_hoteling where workspace_id = new.workspace_id
  ) b where b.place = v_place and b.id <> new.id and b.from_time < v_until and b.until_time > v_from limit 1;
  if v_taken is not null then
    raise exception 'This is taken at that time already: %.', v_taken using errcode = '23505';
  end if;
  return new;
end $$;

create or replace function public.crewden_repay_loan(p_id uuid) returns void language plpgsql set search_path = '' as $$
begin
  update public.crewden_loans set instalments_paid = instalments_paid + 1,
    total_repaid = case when instalments_paid + 1 >= tenure_months then amount else round(amount * (instalments_paid + 1) / tenure_months, 2) end
  where id = p_id and status = 'active' and instalments_paid < tenure_months;
  if not found then raise exception 'Only a loan that is being paid back takes an instalment.' using errcode = 'PT409'; end if;
end $$;

select app.offer('public.crewden_repay_loan(uuid)', 'authenticated');

create or replace function public.crewden_acknowledge_warning(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.crewden_warnings set status = 'acknowledged', employee_acknowledged = true, acknowledged_at = now(), acknowledged_for_them = false
  where id = p_id and employee_id = any (app.my_people()) and status = 'active';
  if not found then raise exception 'This warning is not yours, or was acknowledged already.' using errcode = '42501'; end if;
end $$;

select app.offer('public.crewden_acknowledge_warning(uuid)', 'authenticated');

create or replace function public.crewden_write_letter(p_template_id uuid, p_employee_id uuid) returns public.crewden_letters
language plpgsql set search_path = '' as $$
declare
  t public.crewden_document_templates;
  v public.crewden_letters;
  v_text text;
  v_fact record;
begin
  update public.crewden_document_templates set usage_count = usage_count + 1 where id = p_template_id returning * into t;
  if t.id is null then raise exception 'This template no longer exists.' using errcode = 'PT404'; end if;
  v_text := t.content;
  for v_fact in select key, value from jsonb_each_text(app.letter_facts(p_employee_id, t.workspace_id)) loop
    v_text := replace(v_text, '{{' || v_fact.key || '}}', v_fact.value);
  end loop;
  insert into public.crewden_letters (workspace_id, employee_id, title, content, issued_date, letter_type)
  values (t.workspace_id, p_employee_id, t.name, v_text, current_date, case when t.category = any ('{offer,warning}') then t.category else 'other' end)
  returning * into v;
  return v;
end $$;

select app.offer('public.crewden_write_letter(uuid,uuid)', 'authenticated');

create or replace function app.letter_facts(p_employee_id uuid, p_workspace_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_strip_nulls(jsonb_build_object(
    'employee_name', e.first_name || ' ' || e.last_name, 'first_name', e.first_name, 'last_name', e.last_name, 'email', e.email,
    'job_title', e.job_title, 'department', d.name, 'manager_name', m.first_name || ' ' || m.last_name,
    'start_date', to_char(e.hire_date, 'FMDD FMMonth YYYY'), 'hire_date', to_char(e.hire_date, 'FMDD FMMonth YYYY'),
    'last_day', to_char(e.termination_date, 'FMDD FMMonth YYYY'), 'today', to_char(current_date, 'FMDD FMMonth YYYY'),
    'company_name', w.name, 'salary', case when e.workspace_id = any (app.my_pay_workspaces('payroll.view')) then e.salary::text end))
  from public.crewden_employees e join public.workspaces w on w.id = e.workspace_id
  left join public.crewden_departments d on d.id = e.department_id left join public.crewden_employees m on m.id = e.manager_id
  where e.id = p_employee_id and e.workspace_id = p_workspace_id and p_workspace_id = any (app.my_hr_workspaces())
$$;

create or replace function app.my_hr_workspaces() returns uuid[] language sql stable security definer set search_path = '' as $$
  select app.my_workspaces('admin') || coalesce(array_agg(workspace_id), '{}') from public.crewden_roles
  where user_id = auth.uid() and workspace_id = any ((select app.my_workspaces())::uuid[])
$$;

create or replace function app.my_case_workspaces() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(workspace_id), '{}') from public.crewden_roles
  where user_id = auth.uid() and handles_cases and workspace_id = any ((select app.my_workspaces())::uuid[])
$$;

create or replace function app.my_people() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from (
    select id from public.crewden_employees where account_id = auth.uid() and workspace_id = any ((select app.my_workspaces())::uuid[])
    union all
    select id from public.crewden_employees
    where lower(trim(email)) = (select app.my_email()) and account_id is null and workspace_id = any ((select app.my_workspaces())::uuid[])
      and (select app.has_proven_address())
  ) mine
$$;

create or replace function app.my_judged_people() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(e.id), '{}') from public.crewden_employees e
  where e.id = any ((select app.my_people())::uuid[]) and exists (
    select from public.workspace_members m
    where m.workspace_id = e.workspace_id and m.user_id <> auth.uid() and (app.role_rank(m.role) >= 3
      or exists (select from public.crewden_roles r where r.workspace_id = m.workspace_id and r.user_id = m.user_id)))
$$;

create or replace function app.my_staff_workspaces() returns uuid[] language sql stable security definer set search_path = '' as $$
  select app.my_hr_workspaces() || app.my_pay_workspaces('payroll.view') || coalesce(array_agg(workspace_id), '{}')
  from public.sharewick_companies where id = any ((select app.my_companies('people', true))::uuid[])
$$;

create or replace function app.my_hr_pay_companies() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}') from public.ledgra_companies c join public.crewden_roles r on r.workspace_id = c.workspace_id
  where r.user_id = auth.uid() and r.sees_pay and r.workspace_id = any ((select app.my_workspaces())::uuid[])
$$;

create or replace function public.crewden_me(p_workspace_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'person_ids', (select coalesce(jsonb_agg(id order by employment_status = any ('{terminated,resigned}'), created_at desc), '[]')
      from public.crewden_employees where id = any ((select app.my_people())::uuid[]) and workspace_id = p_workspace_id),
    'judged', to_jsonb(app.my_judged_people()),
    'is_hr', p_workspace_id = any (app.my_hr_workspaces()),
    'handles_cases', p_workspace_id = any (app.my_case_workspaces()),
    'sees_pay', p_workspace_id = any (app.my_pay_workspaces('payroll.view')),
    'edits_pay', p_workspace_id = any (app.my_pay_workspaces('payroll.edit')),
    'currency', app.people_currency(p_workspace_id),
    'has_finance', exists (select from public.ledgra_companies where workspace_id = p_workspace_id))
  where p_workspace_id = any ((select app.my_workspaces())::uuid[])
$$;

select app.offer('public.crewden_me(uuid)', 'authenticated');

create or replace function app.workspace_of_company(p_company_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select workspace_id from public.ledgra_companies where id = p_company_id
$$;

create or replace function app.people_currency(p_workspace_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select coalesce((select base_currency from public.ledgra_companies where workspace_id = p_workspace_id order by created_at, id limit 1), 'USD')
$$;

create or replace function app.salary_on(p_employee_id uuid, p_day date) returns numeric language sql stable security definer set search_path = '' as $$
  select salary from public.crewden_salaries where employee_id = p_employee_id
  order by from_day > p_day, case when from_day <= p_day then p_day - from_day else from_day - p_day end limit 1
$$;

create or replace function public.crewden_set_salary(p_employee_id uuid, p_salary numeric, p_from date, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare e public.crewden_employees;
begin
  select * into e from public.crewden_employees where id = p_employee_id and workspace_id = any (app.my_pay_workspaces('payroll.edit')) for update;
  if e.id is null then raise exception 'Your role doesn''t allow you to change what people earn.' using errcode = '42501'; end if;
  if e.id = any (app.my_judged_people()) then raise exception 'Somebody else decides what you earn.' using errcode = '42501'; end if;
  perform app.note_salary(e, p_salary, p_from, p_reason);
end $$;

select app.offer('public.crewden_set_salary(uuid,numeric,date,text)', 'authenticated');

create or replace function app.note_salary(e public.crewden_employees, p_salary numeric, p_from date, p_reason text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.crewden_salaries (workspace_id, employee_id, from_day, salary, reason) values (e.workspace_id, e.id, p_from, p_salary, p_reason)
  on conflict (employee_id, from_day) do update set salary = excluded.salary, reason = excluded.reason, created_by = auth.uid();
  update public.crewden_employees set salary = app.salary_on(id, current_date) where id = e.id and salary is distinct from app.salary_on(id, current_date);
end $$;

create or replace function public.crewden_drop_salary(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v public.crewden_salaries;
begin
  delete from public.crewden_salaries where id = p_id and from_day > current_date and workspace_id = any (app.my_pay_workspaces('payroll.edit'))
    and employee_id <> all (app.my_judged_people()) returning * into v;
  if v.id is null then raise exception 'Only a salary that lies ahead can be taken back.' using errcode = '42501'; end if;
end $$;

select app.offer('public.crewden_drop_salary(uuid)', 'authenticated');

create or replace function app.keep_salary() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.salary is not null and new.salary is distinct from app.salary_on(new.id, current_date) then
    insert into public.crewden_salaries (workspace_id, employee_id, from_day, salary)
    values (new.workspace_id, new.id, case tg_op when 'INSERT' then coalesce(new.hire_date, current_date) else current_date end, new.salary)
    on conflict (employee_id, from_day) do update set salary = excluded.salary;
  end if;
  return null;
end $$;

create or replace function app.follow_transfer() returns trigger language plpgsql security definer set search_path = '' as $$
declare e public.crewden_employees;
begin
  select * into e from public.crewden_employees where id = new.employee_id;
  if e.id is null then return null; end if;
  if new.salary_after > 0 then perform app.note_salary(e, new.salary_after, new.effective_date, 'Transfer'); end if;
  if new.effective_date <= current_date then perform app.apply_transfer(new); end if;
  return null;
end $$;

create or replace function app.apply_transfer(t public.crewden_transfers) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.crewden_employees e set job_title = coalesce(t.to_position, e.job_title),
    department_id = coalesce((select id from public.crewden_departments where workspace_id = t.workspace_id and app.name_key(name) = app.name_key(t.to_department) limit 1), e.department_id)
  where e.id = t.employee_id;
  update public.crewden_transfers set applied_at = now() where id = t.id;
end $$;

create or replace function app.pay_facts(p_employee_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'salaries', (select coalesce(jsonb_agg(jsonb_build_object('from', from_day, 'salary', salary) order by from_day), '[]')
      from public.crewden_salaries where employee_id = p_employee_id),
    'unpaid', (select coalesce(jsonb_agg(jsonb_build_object('start_date', s.from_day, 'end_date', s.until_day)), '[]') from (
      select coalesce(actual_start_date, planned_start_date) as from_day, coalesce(actual_end_date, planned_end_date, '2999-12-31') as until_day
      from public.crewden_sabbaticals where employee_id = p_employee_id and pay_status = 'unpaid' and status = any ('{approved,active,completed}')
    ) s where s.from_day <= s.until_day),
    'adjustments', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'amount', amount, 'currency', currency, 'kind', adjustment_type,
      'day', effective_date, 'is_recurring', is_recurring) order by effective_date, id), '[]')
      from public.crewden_payroll_adjustments a where employee_id = p_employee_id and status = 'approved'
        and (is_recurring or not exists (
          select from public.ledgra_pay_run_lines l where l.adjustment_ids <> '{}' and l.adjustment_ids @> array[a.id]))))
$$;

create or replace function public.crewden_my_payslips(p_workspace_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  with mine as (
    select 'hr-' || id as id from public.crewden_employees where workspace_id = p_workspace_id and id = any (app.my_people())
    union select e.id::text from public.ledgra_employees e where e.crewden_id = any (app.my_people())
  )
  select coalesce(jsonb_agg(jsonb_build_object('id', l.id, 'period_start', r.pay_period_start, 'period_end', r.pay_period_end, 'paid_on', r.payment_date,
    'currency', r.currency, 'gross_pay', l.gross_pay, 'net_pay', l.net_pay, 'payslip_id', (
      select id from public.ledgra_payslips p where p.pay_run_line_id = l.id order by created_at desc limit 1)) order by r.pay_period_end desc, l.id), '[]')
  from mine join public.ledgra_pay_run_lines l on l.employee_id = mine.id join public.ledgra_pay_runs r on r.id = l.pay_run_id
  join public.ledgra_companies c on c.id = r.company_id and c.workspace_id = p_workspace_id
  where r.status = 'paid'
$$;

select app.offer('public.crewden_my_payslips(uuid)', 'authenticated');

create or replace function public.crewden_my_payslip(p_payslip_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select p.pdf_data from public.ledgra_payslips p join public.ledgra_pay_runs r on r.id = p.pay_run_id
  join public.ledgra_companies c on c.id = r.company_id and c.workspace_id = any (app.my_workspaces())
  where p.id = p_payslip_id and r.status = 'paid' and p.employee_id in (
    select 'hr-' || id from unnest(app.my_people()) id union select e.id::text from public.ledgra_employees e where e.crewden_id = any (app.my_people()))
$$;

select app.offer('public.crewden_my_payslip(uuid)', 'authenticated');

create or replace function public.crewden_process_pay_run(p_id uuid, p_net_total numeric, p_bank_account_id uuid) returns void
language plpgsql set search_path = '' as $$
begin
  if (select status from public.ledgra_pay_runs where id = p_id) = 'draft' then
    perform public.ledgra_move_pay_run(p_id, 'approved', jsonb_build_object('net_total', p_net_total));
  end if;
  perform public.ledgra_move_pay_run(p_id, 'paid', jsonb_build_object('net_total', p_net_total, 'bank_account_id', p_bank_account_id));
end $$;

select app.offer('public.crewden_process_pay_run(uuid,numeric,uuid)', 'authenticated');

create or replace function app.my_pay_workspaces(p_capability text) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select app.my_workspaces('admin') || coalesce(array_agg(c.workspace_id), '{}') || (
    -- Whom an admin appointed to pay in HR.
    select coalesce(array_agg(workspace_id), '{}') from public.crewden_roles
    where user_id = auth.uid() and sees_pay and workspace_id = any (app.my_workspaces()))
  from app.my_finance_roles() mine
  join public.ledgra_members m on m.company_id = mine.company_id and m.user_id = auth.uid() and m.is_vouched
  join public.ledgra_companies c on c.id = mine.company_id
  where app.finance_role_allows(mine.role, mine.permissions, p_capability)
$$;

create or replace function public.ledgra_hr_people(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_sees_pay constant boolean := exists (
    select from public.ledgra_companies where id = p_company_id and workspace_id = any (app.my_pay_workspaces('payroll.view')));
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return (
    select coalesce(jsonb_agg(jsonb_build_object(
      'id', h.id, 'first_name', h.first_name, 'last_name', h.last_name, 'email', h.email, 'job_title', h.job_title,
      'department', d.name, 'employment_type', h.employment_type, 'employment_status', h.employment_status,
      'hire_date', h.hire_date, 'termination_date', h.termination_date, 'salary', case when v_sees_pay then h.salary end,
      'notes', case when v_sees_pay then h.notes end, 'created_at', h.created_at, 'updated_at', h.updated_at
    ) || case when v_sees_pay then app.pay_facts(h.id) else '{}' end order by h.first_name, h.last_name, h.id), '[]')
    from public.ledgra_companies c
    join public.crewden_employees h on h.workspace_id = c.workspace_id
    left join public.crewden_departments d on d.id = h.department_id and d.workspace_id = c.workspace_id
    where c.id = p_company_id);
end $$;

select app.offer('public.ledgra_hr_people(uuid)', 'authenticated');

create or replace function app.write_pay_lines(r public.ledgra_pay_runs, p_lines jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_line record;
  v_own constant text[] := '{id,company_id,pay_run_id,position}';
  v_columns constant text := (
    select string_agg(quote_ident(attname), ', ' order by attnum) from pg_attribute
    where attrelid = 'public.ledgra_pay_run_lines'::regclass and attnum > 0 and not attisdropped
      and attname <> all (v_own) and p_lines -> 0 ? attname::text);
begin
  if v_columns is null then return; end if;
  begin
    -- Lines that don't all say the same of their people are written as each of them says.
    if exists (select from jsonb_array_elements(p_lines) line where line - v_own - string_to_array(v_columns, ', ') <> '{}') then
      raise integrity_constraint_violation;
    end if;
    -- New rows always: an id could be that of another company's line.
    execute format('insert into public.ledgra_pay_run_lines (company_id, pay_run_id, position, %1$s)
      select $1, $2, ordinality, %1$s from rows from (jsonb_populate_recordset(null::public.ledgra_pay_run_lines, $3)) with ordinality', v_columns)
    using r.company_id, r.id, p_lines;
  exception when integrity_constraint_violation then
    for v_line in select line, n from jsonb_array_elements(p_lines) with ordinality l (line, n) loop
      perform app.write_pay_line(r, v_line.line - 'id', v_line.n::int);
    end loop;
  end;
end $$;

create or replace function public.ledgra_save_pay_run(p_company_id uuid, p_run jsonb, p_lines jsonb default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_pay_runs;
begin
  perform app.require_finance(p_company_id, 'payroll.edit');
  perform app.require_keys(p_run, '{id,seen,country,currency,exchange_rate,pay_frequency,pay_period_start,pay_period_end,payment_date}');
  if jsonb_array_length(p_lines) > 5000 then
    raise exception 'A pay run has at most 5,000 people.' using errcode = '22023';
  elsif p_run ->> 'country' <> all ('{US,IN,UK,AE,SA}') then
    raise exception 'Pay can''t be worked out for this country, so nobody there would be taxed.' using errcode = '22023';
  end if;
  if p_run ->> 'id' is not null then
    v := app.take_pay_run((p_run ->> 'id')::uuid, 'payroll.edit');
    if v.updated_at <> (p_run ->> 'seen')::timestamptz then
      raise exception 'Someone has changed this pay run since you opened it. Look at it again.' using errcode = 'PT409';
    elsif v.company_id <> p_company_id or v.status <> 'draft' then
      raise exception 'Pay run % is % and stays as it is.', v.run_number, v.status using errcode = 'PT409';
    end if;
    perform app.write_row('ledgra_pay_runs', p_run - 'seen');
  else
    perform app.lock_pay(p_company_id);
    v.id := app.write_row('ledgra_pay_runs', jsonb_strip_nulls(p_run - 'seen')
      || jsonb_build_object('company_id', p_company_id, 'run_number', app.next_number(p_company_id, 'pay_run', 'PAY')));
  end if;
  select * into v from public.ledgra_pay_runs where id = v.id;
  if p_lines is not null then
    delete from public.ledgra_pay_run_lines where pay_run_id = v.id;
    perform app.write_pay_lines(v, p_lines);
  end if;
  perform app.refuse_double_pay(v);
  return to_jsonb(app.sum_pay_run(v.id));
end $$;

select app.offer('public.ledgra_save_pay_run(uuid,jsonb,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

-- ---------------------------------------------------------------- pay and expenses, as HR sees them

-- What somebody claims back is an expense in finance, so that no receipt is repaid twice.
create view public.crewden_expense_claims with (security_invoker = true) as
select e.id, app.workspace_of_company(e.company_id) as workspace_id, e.company_id, e.created_at, e.description as title, e.notes as description, e.amount, e.currency, e.date as expense_date,
  case e.status when 'reimbursed' then 'paid' when 'pending' then 'submitted' else e.status end as status, e.submitted_by
from public.ledgra_expenses e;

create view public.crewden_payroll_runs with (security_invoker = true) as
select r.id, app.workspace_of_company(r.company_id) as workspace_id, r.company_id, r.created_at, coalesce('Pay run ' || r.run_number, 'Pay run') as run_name, r.pay_period_start as period_start,
  r.pay_period_end as period_end, r.payment_date, r.currency, r.employee_count, r.gross_total as total_gross, r.withheld_total as total_deductions,
  r.net_total as total_net, case r.status when 'paid' then 'completed' else r.status end as status, r.paid_by as processed_by, r.paid_at as processed_at
from public.ledgra_pay_runs r;

create view public.crewden_payslips with (security_invoker = true) as
select l.id, l.pay_run_id as payroll_run_id, app.as_id(replace(l.employee_id, 'hr-', '')) as employee_id, l.employee_name, l.department, l.base_salary,
  l.bonus + l.overtime_pay as allowances, l.unpaid_pay + l.other_deductions as deductions,
  l.gross_pay - l.other_deductions - l.net_pay as tax, l.net_pay, case r.status when 'paid' then 'paid' else 'pending' end as status
from public.ledgra_pay_run_lines l join public.ledgra_pay_runs r on r.id = l.pay_run_id;

-- ---------------------------------------------------------------- who may do what

-- HR writes people, whoever looks after pay reads them, and equity ties them to their shares. What is personal comes through
-- `crewden_person`.
drop policy read on public.crewden_employees;
drop policy add on public.crewden_employees;
drop policy change on public.crewden_employees;
drop policy remove on public.crewden_employees;
drop policy not_held_back on public.crewden_employees;
create policy read on public.crewden_employees for select to authenticated
  using (workspace_id = any ((select app.my_staff_workspaces())::uuid[]));
create policy add on public.crewden_employees for insert to authenticated
  with check (workspace_id = any ((select app.my_hr_workspaces())::uuid[]));
create policy change on public.crewden_employees for update to authenticated
  using (workspace_id = any ((select app.my_staff_workspaces())::uuid[]));
create policy remove on public.crewden_employees for delete to authenticated
  using (workspace_id = any ((select app.my_hr_workspaces())::uuid[]) and id <> all ((select app.my_judged_people())::uuid[]));
select app.hide_columns('public.crewden_employees', 'salary', 'notes', 'date_of_birth', 'gender', 'nationality', 'skills', 'account_id');

drop policy add on public.crewden_departments;
drop policy change on public.crewden_departments;
drop policy remove on public.crewden_departments;
create policy add on public.crewden_departments for insert to authenticated
  with check (workspace_id = any ((select app.my_hr_workspaces())::uuid[]));
create policy change on public.crewden_departments for update to authenticated
  using (workspace_id = any ((select app.my_hr_workspaces())::uuid[]));
create policy remove on public.crewden_departments for delete to authenticated
  using (workspace_id = any ((select app.my_hr_workspaces())::uuid[]));

-- Before somebody's last day, nobody else hears of it.
alter policy read on public.sharewick_crewden_sync_events using (workspace_id = any ((select app.my_staff_workspaces())::uuid[]));

select app.protect_workspace('public.crewden_roles', 'admin', 'admin');
drop policy read on public.crewden_roles;
create policy read on public.crewden_roles for select to authenticated
  using (workspace_id = any ((select app.my_hr_workspaces())::uuid[]));

select app.lock_table('public.crewden_salaries');
revoke insert, update, delete on public.crewden_salaries from authenticated;
create policy read on public.crewden_salaries for select to authenticated using (
  workspace_id = any ((select app.my_pay_workspaces('payroll.view'))::uuid[]) or employee_id = any ((select app.my_people())::uuid[]) and from_day <= current_date);

select app.protect_personal('public.crewden_notifications');
revoke insert on public.crewden_notifications from authenticated;
select app.announce('public.crewden_notifications');

-- HR that looks after pay sees what finance pays.
create policy hr_reads on public.ledgra_pay_runs for select to authenticated using (company_id = any ((select app.my_hr_pay_companies())::uuid[]));
create policy hr_reads on public.ledgra_pay_run_lines for select to authenticated using (company_id = any ((select app.my_hr_pay_companies())::uuid[]));
revoke all on public.crewden_payroll_runs, public.crewden_payslips, public.crewden_expense_claims from anon, authenticated;
grant select on public.crewden_payroll_runs, public.crewden_payslips, public.crewden_expense_claims to authenticated, service_role;

create trigger guard_people before insert or update on public.crewden_employees for each row
  when (current_user = 'authenticated') execute function app.guard_people();
create trigger keep_apart before insert or update on public.crewden_employees for each row execute function app.keep_people_apart();
drop trigger tell_equity on public.crewden_employees;
create trigger tell_equity after insert or update of employment_status, termination_date, leaves_as on public.crewden_employees
  for each row execute function app.tell_equity_of_people();
create trigger keep_salary after insert or update of salary on public.crewden_employees for each row execute function app.keep_salary();
create trigger tie_payroll after insert on public.crewden_employees referencing new table as added for each statement execute function app.tie_payroll();

-- Thousands of payslips are written at once; few of them spell an id in another way.
drop trigger spell_id on public.ledgra_pay_run_lines;
create trigger spell_id before insert or update of employee_id on public.ledgra_pay_run_lines for each row
  when (new.employee_id <> lower(trim(new.employee_id))) execute function app.spell_employee_id();

-- A line for each kind of record.
select app.protect_people('public.crewden_job_postings', 'shared', '{}');
select app.protect_people('public.crewden_applicants', 'hr', '{employee_id}');
select app.protect_people('public.crewden_reviews', 'held', '{employee_id,reviewer_id}', p_seen => 'status <> ''draft''');
select app.protect_people('public.crewden_goals', 'own', '{employee_id}');
select app.protect_people('public.crewden_training_courses', 'shared', '{}');
select app.protect_people('public.crewden_training_enrollments', 'own', '{employee_id}');
select app.protect_people('public.crewden_grievances', 'cases', '{employee_id}', '{"author": "employee_id", "decided": {"status": "open"}}');
select app.protect_people('public.crewden_incidents', 'cases', '{reported_by}', '{"decided": {"status": "reported"}}');
select app.protect_people('public.crewden_exit_interviews', 'hr', '{employee_id}', p_others => '{interviewer_id}');
select app.protect_people('public.crewden_recognitions', 'booked', '{given_by_id}', p_others => '{recipient_id}');
select app.protect_people('public.crewden_surveys', 'shared', '{}');
select app.protect_people('public.crewden_wellness', 'cases', '{employee_id}', '{"author": "employee_id"}');
select app.protect_people('public.crewden_shifts', 'held', '{employee_id}');
select app.protect_people('public.crewden_timesheets', 'own', '{employee_id}');
select app.protect_people('public.crewden_contracts', 'pay', '{employee_id}');
select app.protect_people('public.crewden_benefits', 'held', '{employee_id}');
select app.protect_people('public.crewden_assets', 'held', '{assigned_to}');
select app.protect_people('public.crewden_compliance', 'held', '{employee_id}', '{"times": ["verified_at"]}');
select app.protect_people('public.crewden_policies', 'shared', '{}');
select app.protect_people('public.crewden_workforce_plans', 'hr', '{}');
select app.protect_people('public.crewden_document_templates', 'hr', '{}');
select app.protect_people('public.crewden_skills', 'own', '{employee_id}');
select app.protect_people('public.crewden_feedback', 'given', '{subject_employee_id,reviewer_employee_id}', '{"author": "reviewer_employee_id"}');
select app.protect_people('public.crewden_certifications', 'held', '{employee_id}');
select app.protect_people('public.crewden_awards', 'held', '{employee_id}');
select app.protect_people('public.crewden_letters', 'held', '{employee_id}', p_seen => 'status = ''sent''');
select app.protect_people('public.crewden_employee_notes', 'hr', '{employee_id}');
select app.protect_people('public.crewden_disciplinary', 'hr', '{employee_id}');
select app.protect_people('public.crewden_warnings', 'held', '{employee_id}', '{"times": ["acknowledged_at", "resolved_at"]}');
select app.protect_people('public.crewden_loans', 'asked', '{employee_id}', '{"times": ["approved_date", "disbursement_date"], "decided": {"status": "pending", "instalments_paid": 0, "total_repaid": 0, "applied_date": "today", "approved_date": null, "disbursement_date": null, "approved_by": null}}');
select app.protect_people('public.crewden_overtime', 'asked', '{employee_id}', '{"decided": {"status": "pending", "approved_by": null}}');
select app.protect_people('public.crewden_travel_requests', 'asked', '{employee_id}', '{"decided": {"status": "submitted", "approved_by": null}}');
select app.protect_people('public.crewden_relocations', 'held', '{employee_id}');
select app.protect_people('public.crewden_separations', 'hr', '{employee_id}');
select app.protect_people('public.crewden_referrals', 'asked', '{referred_by}', '{"decided": {"status": "submitted", "referral_bonus": 0}}');
select app.protect_people('public.crewden_workplace_requests', 'asked', '{employee_id}', '{"decided": {"status": "submitted", "assigned_to": null, "actual_cost": null, "vendor": null}}');
select app.protect_people('public.crewden_uniforms', 'asked', '{employee_id}', '{"times": ["issue_date", "return_date"], "decided": {"status": "requested", "issue_date": null, "condition_on_issue": "new", "deposit_refunded": false, "expected_return_date": null, "is_returned": false, "return_date": null}}');
select app.protect_people('public.crewden_vehicles', 'held', '{assigned_to}');
select app.protect_people('public.crewden_housing', 'held', '{employee_id}');
select app.protect_people('public.crewden_id_cards', 'held', '{employee_id}', '{"times": ["deactivated_at"]}');
select app.protect_people('public.crewden_visas', 'held', '{employee_id}');
select app.protect_people('public.crewden_amenities', 'shared', '{}');
select app.protect_people('public.crewden_amenity_bookings', 'booked', '{employee_id}', '{"names": {"employee_id": ["booked_by_name", "booked_by_department"]}, "times": ["check_in_time", "check_out_time"]}');
select app.protect_people('public.crewden_seating', 'shared', '{employee_id}', '{"names": {"employee_id": ["employee_name", "department"]}}');
select app.protect_people('public.crewden_desk_hoteling', 'booked', '{employee_id}', '{"names": {"employee_id": ["employee_name", "employee_department"]}}');
select app.protect_people('public.crewden_workspace_reservations', 'booked', '{employee_id}', '{"names": {"employee_id": ["requester_name", "requester_department"]}}');
select app.protect_people('public.crewden_room_bookings', 'booked', '{employee_id}', '{"names": {"employee_id": ["booked_by", "department"]}}');
select app.protect_people('public.crewden_wellness_rooms', 'shared', '{}');
select app.protect_people('public.crewden_parking', 'held', '{employee_id}', '{"names": {"employee_id": ["employee_name", "department"]}}');
select app.protect_people('public.crewden_company_properties', 'shared', '{}');
select app.protect_people('public.crewden_maintenance_requests', 'asked', '{employee_id}', '{"names": {"employee_id": ["requester_name", "requester_department"]}, "reference": {"request_number": "MR"}, "times": ["completed_at", "started_at", "verified_at"], "decided": {"status": "submitted", "estimated_cost": null, "estimated_hours": null, "started_at": null, "completed_at": null, "verified_at": null}}');
select app.protect_people('public.crewden_work_orders', 'hr', '{}');
select app.protect_people('public.crewden_amenity_requests', 'asked', '{employee_id}', '{"names": {"employee_id": ["requester_name", "requester_department"]}, "reference": {"request_number": "AR"}, "decided": {"status": "submitted"}}');
select app.protect_people('public.crewden_noise_complaints', 'cases', '{employee_id}', '{"names": {"employee_id": ["complainant_name", "complainant_department"]}, "reference": {"complaint_number": "NC"}, "decided": {"status": "submitted"}}');
select app.protect_people('public.crewden_temperature_complaints', 'cases', '{employee_id}', '{"names": {"employee_id": ["complainant_name", "complainant_department"]}, "reference": {"complaint_number": "TC"}, "decided": {"status": "submitted"}}');
select app.protect_people('public.crewden_lighting_complaints', 'cases', '{employee_id}', '{"names": {"employee_id": ["complainant_name", "complainant_department"]}, "reference": {"complaint_number": "LC"}, "decided": {"status": "submitted"}}');
select app.protect_people('public.crewden_air_quality_complaints', 'cases', '{employee_id}', '{"names": {"employee_id": ["complainant_name", "complainant_department"]}, "reference": {"complaint_number": "AQ"}, "decided": {"status": "submitted"}}');
select app.protect_people('public.crewden_workplace_inventory', 'shared', '{}');
select app.protect_people('public.crewden_office_supplies', 'shared', '{}');
select app.protect_people('public.crewden_equipment_checkout', 'held', '{employee_id}', '{"names": {"employee_id": ["employee_name", "department"]}, "times": ["actual_return_date", "lost_reported_date"]}');
select app.protect_people('public.crewden_library_resources', 'shared', '{}');
select app.protect_people('public.crewden_fleet_management', 'shared', '{}');
select app.protect_people('public.crewden_vehicle_maintenance_logs', 'shared', '{}');
select app.protect_people('public.crewden_carpools', 'booked', '{employee_id}', '{"names": {"employee_id": ["driver_name", "driver_department"]}}');
select app.protect_people('public.crewden_shuttle_services', 'shared', '{}');
select app.protect_people('public.crewden_commute_tracking', 'own', '{employee_id}', '{"names": {"employee_id": ["employee_name", "employee_department"]}}');
select app.protect_people('public.crewden_meal_plans', 'shared', '{}');
select app.protect_people('public.crewden_pet_policies', 'own', '{employee_id}', '{"names": {"employee_id": ["employee_name", "employee_department"]}}');
select app.protect_people('public.crewden_visitors', 'own', '{employee_id}', '{"names": {"employee_id": ["host_name", "host_department"]}, "times": ["actual_check_in", "actual_check_out"]}');
select app.protect_people('public.crewden_badge_access_logs', 'held', '{employee_id}', '{"names": {"employee_id": ["employee_name"]}}');
select app.protect_people('public.crewden_company_events', 'shared', '{}', p_others => '{organizer_id}');
select app.protect_people('public.crewden_notice_board', 'notices', '{posted_by}', '{"author": "posted_by"}');
select app.protect_people('public.crewden_suggestions', 'asked', '{submitted_by}', '{"author": "submitted_by", "decided": {"status": "submitted"}}');
select app.protect_people('public.crewden_committees', 'shared', '{}', p_others => '{chair_id,secretary_id,vice_chair_id}');
select app.protect_people('public.crewden_volunteering', 'own', '{employee_id}', '{"names": {"employee_id": ["employee_name", "employee_department"]}}');
select app.protect_people('public.crewden_reward_programs', 'shared', '{}');
select app.protect_people('public.crewden_knowledge_base', 'shared', '{employee_id}', '{"names": {"employee_id": ["author_name", "author_department"]}}');
select app.protect_people('public.crewden_employee_handbooks', 'shared', '{}');
select app.protect_people('public.crewden_engagement_results', 'hr', '{}');
select app.protect_people('public.crewden_diversity', 'hr', '{}');
select app.protect_people('public.crewden_company_kpis', 'hr', '{}', p_others => '{owner_id}');
select app.protect_people('public.crewden_surveys_360', 'hr', '{employee_id}', '{"names": {"employee_id": ["subject_name", "subject_department"]}}');
select app.protect_people('public.crewden_survey_templates', 'hr', '{}');
select app.protect_people('public.crewden_workforce_sentiment', 'hr', '{}');
select app.protect_people('public.crewden_mentorships', 'held', '{mentee_id,mentor_id}');
select app.protect_people('public.crewden_job_rotations', 'held', '{employee_id}', '{"names": {"employee_id": ["employee_name", "emp_current_department"]}, "times": ["actual_end_date", "actual_start_date"]}');
select app.protect_people('public.crewden_secondments', 'held', '{employee_id}', '{"names": {"employee_id": ["employee_name", "home_department"]}, "times": ["actual_end_date", "actual_start_date"]}');
select app.protect_people('public.crewden_apprenticeships', 'pay', '{employee_id}', '{"times": ["actual_end_date", "actual_start_date"]}');
select app.protect_people('public.crewden_internships', 'pay', '{employee_id}', '{"times": ["actual_end_date", "actual_start_date"]}');
select app.protect_people('public.crewden_sabbaticals', 'asked', '{employee_id}', '{"names": {"employee_id": ["employee_name", "employee_department"]}, "times": ["actual_end_date", "actual_start_date"], "decided": {"status": "requested", "actual_start_date": null, "actual_end_date": null}}');
select app.protect_people('public.crewden_probations', 'held', '{employee_id,supervisor_id,mentor_id}');
select app.protect_people('public.crewden_peer_reviews', 'given', '{employee_id,reviewer_id}', '{"names": {"employee_id": ["reviewee_name", "reviewee_department"], "reviewer_id": ["reviewer_name"]}, "author": "reviewer_id"}');
select app.protect_people('public.crewden_competency_assessments', 'hr', '{employee_id}', '{"names": {"employee_id": ["employee_name", "department"]}}');
select app.protect_people('public.crewden_succession_plans', 'hr', '{}');
select app.protect_people('public.crewden_transfers', 'pay', '{employee_id}');
select app.protect_people('public.crewden_talent_pool', 'hr', '{}');
select app.protect_people('public.crewden_policy_tracker', 'shared', '{}', p_others => '{published_by}');
select app.protect_people('public.crewden_policy_acknowledgments', 'shared', '{}');
select app.protect_people('public.crewden_inspections', 'shared', '{}', p_others => '{co_inspector_id,inspector_id}');
select app.protect_people('public.crewden_workplace_safety_audits', 'shared', '{}');
select app.protect_people('public.crewden_employee_licenses', 'held', '{employee_id}', '{"names": {"employee_id": ["employee_name", "department"]}}');
select app.protect_people('public.crewden_access_requests', 'asked', '{employee_id}', '{"names": {"employee_id": ["requester_name", "requester_department"]}, "reference": {"request_number": "AR"}, "decided": {"status": "submitted"}}');
select app.protect_people('public.crewden_incident_reports', 'cases', '{employee_id}', '{"names": {"employee_id": ["reporter_name", "reporter_department"]}, "reference": {"report_number": "IR"}, "decided": {"status": "reported"}}');
select app.protect_people('public.crewden_workplace_incidents', 'cases', '{employee_id}', '{"names": {"employee_id": ["reporter_name", "reporter_department"]}, "reference": {"incident_number": "INC"}, "decided": {"status": "reported"}}');
select app.protect_people('public.crewden_ergonomics', 'cases', '{employee_id}', '{"names": {"employee_id": ["employee_name", "employee_department"]}, "reference": {"request_number": "ERG"}}');
select app.protect_people('public.crewden_emergency_drills', 'shared', '{}');
select app.protect_people('public.crewden_emergency_contacts', 'cases', '{employee_id}', '{"names": {"employee_id": ["employee_name", "employee_department"]}}');
select app.protect_people('public.crewden_grievance_appeals', 'cases', '{employee_id}', '{"names": {"employee_id": ["appellant_name", "appellant_department"]}, "decided": {"status": "submitted"}}');
select app.protect_people('public.crewden_grievance_mediations', 'cases', '{employee_id}', '{"names": {"employee_id": ["complainant_name", "complainant_department"]}, "decided": {"status": "open"}}');
select app.protect_people('public.crewden_payroll_adjustments', 'pay', '{employee_id}', '{"names": {"employee_id": ["employee_name", "department"]}}');
select app.protect_people('public.crewden_relocation_packages', 'held', '{employee_id}', '{"names": {"employee_id": ["employee_name", "department"]}}');
select app.protect_people('public.crewden_contractor_management', 'pay', '{}');

-- Awards are for everyone to see, unless it was agreed otherwise; nobody but their writer reads a private note.
create policy public_awards on public.crewden_awards for select to authenticated
  using (is_public and workspace_id = any ((select app.my_workspaces())::uuid[]));
create policy private_notes on public.crewden_employee_notes as restrictive to authenticated
  using (not is_private or created_by = (select auth.uid())) with check (true);

create trigger sum_week before insert or update on public.crewden_timesheets for each row execute function app.sum_timesheet();
create trigger once before insert or update on public.crewden_training_enrollments for each row execute function app.refuse_second_enrolment();
create trigger follow_driver before insert or update on public.crewden_vehicles for each row execute function app.follow_driver();
create trigger follow_holder before insert or update of assigned_to on public.crewden_assets for each row execute function app.follow_holder();
create trigger note_variables before insert or update of content on public.crewden_document_templates for each row execute function app.note_variables();
create trigger note_followup before insert on public.crewden_wellness for each row execute function app.note_followup();
create trigger follow_separation after insert or update of last_working_date on public.crewden_separations for each row execute function app.follow_separation();
create trigger follow_transfer after insert on public.crewden_transfers for each row execute function app.follow_transfer();
create trigger one_booking before insert or update on public.crewden_room_bookings for each row execute function app.refuse_double_booking();
create trigger one_booking before insert or update on public.crewden_amenity_bookings for each row execute function app.refuse_double_booking();
create trigger one_booking before insert or update on public.crewden_workspace_reservations for each row execute function app.refuse_double_booking();
create trigger one_booking before insert or update on public.crewden_desk_hoteling for each row execute function app.refuse_double_booking();

create trigger tell_decision after update of status on public.crewden_loans for each row when (new.status <> old.status)
  execute function app.tell_decision('employee_id', 'Loan', 'purpose', 'loans/loans');
create trigger tell_decision after update of status on public.crewden_overtime for each row when (new.status <> old.status)
  execute function app.tell_decision('employee_id', 'Overtime', 'reason', 'time/overtime');
create trigger tell_decision after update of status on public.crewden_travel_requests for each row when (new.status <> old.status)
  execute function app.tell_decision('employee_id', 'Trip', 'destination', 'travel/travelRequests');
create trigger tell_decision after update of status on public.crewden_workplace_requests for each row when (new.status <> old.status)
  execute function app.tell_decision('employee_id', 'Request', 'subject', 'requests/workplaceRequests');
create trigger tell_decision after update of status on public.crewden_maintenance_requests for each row when (new.status <> old.status)
  execute function app.tell_decision('employee_id', 'Maintenance request', 'title', 'requests/maintenanceRequests');
create trigger tell_decision after update of status on public.crewden_access_requests for each row when (new.status <> old.status)
  execute function app.tell_decision('employee_id', 'Access request', 'request_for', 'requests/accessRequests');
create trigger tell_decision after update of status on public.crewden_sabbaticals for each row when (new.status <> old.status)
  execute function app.tell_decision('employee_id', 'Sabbatical', 'purpose', 'travel/sabbaticals');
create trigger tell_decision after update of status on public.crewden_uniforms for each row when (new.status <> old.status)
  execute function app.tell_decision('employee_id', 'Uniform', 'item_name', 'things/uniforms');
create trigger tell_request after insert on public.crewden_loans for each row execute function app.tell_request('employee_id', 'Loan', 'purpose', 'loans/loans');
create trigger tell_request after insert on public.crewden_overtime for each row execute function app.tell_request('employee_id', 'Overtime', 'reason', 'time/overtime');
create trigger tell_request after insert on public.crewden_travel_requests for each row execute function app.tell_request('employee_id', 'Trip', 'destination', 'travel/travelRequests');
create trigger tell_request after insert on public.crewden_workplace_requests for each row execute function app.tell_request('employee_id', 'Request', 'subject', 'requests/workplaceRequests');
create trigger tell_request after insert on public.crewden_maintenance_requests for each row execute function app.tell_request('employee_id', 'Maintenance request', 'title', 'requests/maintenanceRequests');
create trigger tell_request after insert on public.crewden_access_requests for each row execute function app.tell_request('employee_id', 'Access request', 'request_for', 'requests/accessRequests');
create trigger tell_request after insert on public.crewden_sabbaticals for each row execute function app.tell_request('employee_id', 'Sabbatical', 'purpose', 'travel/sabbaticals');
create trigger tell_request after insert on public.crewden_uniforms for each row execute function app.tell_request('employee_id', 'Uniform', 'item_name', 'things/uniforms');

select app.plan_people_day(workspace_id) from (select distinct workspace_id from public.crewden_employees) w;
