-- Pay: who is paid and where their money goes, pay runs with a line for everyone in them, and what is kept of
-- them. People write employees, leave, filings and tax tables with plain inserts. Pay runs are written, approved
-- and paid by the functions below. All of it is for admins and the roles that name pay.

-- ---------------------------------------------------------------- people

create table public.ledgra_employees (
  like app.finance_record including all,
  name text not null check (trim(name) <> ''),
  email text,
  department text,
  role text,
  employment_type text not null default 'full_time'
    check (employment_type in ('full_time', 'part_time', 'contractor', 'intern')),
  hire_date date,
  -- What they get for one pay period.
  salary numeric check (salary >= 0),
  hourly_rate numeric check (hourly_rate >= 0),
  pay_frequency text not null default 'monthly' check (pay_frequency in ('weekly', 'biweekly', 'semimonthly', 'monthly')),
  is_active boolean not null default true,
  notes text,
  country text check (country in ('US', 'IN', 'UK', 'AE', 'SA')),
  state_code text check (state_code ~ '^[A-Z]{2}$'),
  national_id text,
  bank_account_number text,
  bank_routing_number text,
  bank_iban text,
  emirates_id text,
  labour_card_no text,
  -- For someone whom HR knows, the row holds only what HR doesn't. It isn't anybody of its own, so it is inactive.
  crewden_id uuid references public.crewden_employees (id) on delete set null
);
select app.tie_finance('public.ledgra_employees');
create unique index one_row_of_details on public.ledgra_employees (company_id, crewden_id);
create index on public.ledgra_employees (crewden_id) where crewden_id is not null;

-- The people of HR, as far as pay needs them, for whoever may see pay.
create function public.ledgra_hr_people(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return (
    select coalesce(jsonb_agg(jsonb_build_object(
      'id', h.id, 'first_name', h.first_name, 'last_name', h.last_name, 'email', h.email, 'job_title', h.job_title,
      'department', d.name, 'employment_type', h.employment_type, 'employment_status', h.employment_status,
      'hire_date', h.hire_date, 'salary', h.salary, 'notes', h.notes, 'created_at', h.created_at, 'updated_at', h.updated_at
    ) order by h.first_name, h.last_name, h.id), '[]')
    from public.ledgra_companies c
    join public.crewden_employees h on h.workspace_id = c.workspace_id
    left join public.crewden_departments d on d.id = h.department_id and d.workspace_id = c.workspace_id
    where c.id = p_company_id);
end $$;
select app.offer('public.ledgra_hr_people(uuid)', 'authenticated');

-- ---------------------------------------------------------------- tax tables

-- A company's own tables go before the built-in ones.
create table public.ledgra_tax_tables (
  like app.finance_record including all,
  country text not null check (country in ('US', 'IN', 'UK')),
  kind text not null check (kind in ('federal_income', 'fica_ss', 'fica_medicare', 'state_income')),
  state_code text check (state_code ~ '^[A-Z]{2}$'),
  -- In which the tax year begins.
  year integer not null check (year between 2000 and 2999),
  -- A fraction of a whole year's pay; without one the brackets count, a list of {above, rate}.
  flat_rate numeric check (flat_rate between 0 and 1),
  brackets jsonb not null default '[]' check (jsonb_typeof(brackets) = 'array'),
  source text,
  constraint has_rates check (flat_rate is not null or jsonb_array_length(brackets) > 0),
  constraint state_of_its_kind check ((kind = 'state_income') = (state_code is not null)),
  constraint kind_of_its_country check (kind = 'federal_income' or country = 'US'),
  unique nulls not distinct (company_id, country, kind, state_code, year)
);
select app.tie_finance('public.ledgra_tax_tables');

-- ---------------------------------------------------------------- leave

create table public.ledgra_leave_types (
  like app.finance_record including all,
  name text not null check (trim(name) <> ''),
  is_paid boolean not null default true,
  days_per_year numeric check (days_per_year >= 0)
);
select app.tie_finance('public.ledgra_leave_types');
create unique index on public.ledgra_leave_types (company_id, lower(trim(name)));

-- Where someone's days differ from those of the type. An employee is known by text, since the ids of HR carry a prefix.
create table public.ledgra_leave_balances (
  like app.finance_record including all,
  employee_id text not null,
  leave_type_id uuid not null,
  year integer not null,
  entitled_days numeric not null check (entitled_days >= 0),
  unique (company_id, employee_id, leave_type_id, year)
);
select app.tie_finance('public.ledgra_leave_balances', '{"leave_type_id": "ledgra_leave_types"}');

create table public.ledgra_leave_records (
  like app.finance_record including all,
  employee_id text not null check (employee_id <> ''),
  leave_type_id uuid,
  start_date date not null,
  end_date date not null,
  days numeric not null check (days > 0),
  unpaid boolean not null default false,
  notes text,
  constraint ends_after_start check (end_date >= start_date),
  constraint days_of_its_time check (days <= end_date - start_date + 1)
);
select app.tie_finance('public.ledgra_leave_records', '{"leave_type_id": "ledgra_leave_types"}');
create index on public.ledgra_leave_records (company_id, start_date desc, id);

-- The same day can't be taken off pay twice.
create function app.guard_unpaid_leave() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.ledgra_leave_records
    where company_id = new.company_id and employee_id = new.employee_id and unpaid and id <> new.id
      and start_date <= new.end_date and end_date >= new.start_date
  ) then
    raise exception 'Leave without pay is recorded for some of these days already.' using errcode = '23514';
  end if;
  return new;
end $$;
create trigger guard_unpaid before insert or update on public.ledgra_leave_records for each row
  when (new.unpaid) execute function app.guard_unpaid_leave();

-- ---------------------------------------------------------------- pay runs

create table public.ledgra_pay_runs (
  like app.finance_record including all,
  run_number text,
  status text not null default 'draft',
  country text not null check (country in ('US', 'IN', 'UK', 'AE', 'SA')),
  currency text not null check (currency ~ '^[A-Z]{3}$'),
  exchange_rate numeric check (exchange_rate > 0),
  pay_frequency text not null default 'monthly' check (pay_frequency in ('weekly', 'biweekly', 'semimonthly', 'monthly')),
  pay_period_start date not null,
  pay_period_end date not null,
  payment_date date not null,
  -- The sums of its lines.
  employee_count integer not null default 0,
  gross_total numeric not null default 0,
  withheld_total numeric not null default 0,
  employer_total numeric not null default 0,
  net_total numeric not null default 0,
  approved_by uuid references auth.users (id) on delete set null,
  approved_at timestamptz,
  journal_entry_id uuid,
  paid_by uuid references auth.users (id) on delete set null,
  paid_at timestamptz,
  bank_account_id uuid,
  payment_entry_id uuid,
  constraint period_of_a_run check (pay_period_end between pay_period_start and pay_period_start + 31),
  constraint day_of_our_time check (payment_date between '1900-01-01' and '2999-12-31'),
  unique (company_id, run_number)
);
select app.tie_finance('public.ledgra_pay_runs', '{"journal_entry_id": "ledgra_journal_entries",
  "payment_entry_id": "ledgra_journal_entries", "bank_account_id": "ledgra_bank_accounts"}');
select app.allow_steps('public.ledgra_pay_runs', '{"draft": ["approved"], "approved": ["paid", "draft"], "paid": ["approved"]}');
select app.number_documents('pay_run', 'public.ledgra_pay_runs', 'run_number');
create index on public.ledgra_pay_runs (company_id, pay_period_end desc, id);

create table public.ledgra_pay_run_lines (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  pay_run_id uuid not null,
  position integer not null default 0,
  employee_id text not null check (employee_id <> ''),
  -- As they were called when they were paid.
  employee_name text not null,
  department text,
  state_code text,
  base_salary numeric not null default 0 check (base_salary >= 0),
  unpaid_days numeric not null default 0 check (unpaid_days >= 0),
  unpaid_pay numeric not null default 0 check (unpaid_pay >= 0),
  bonus numeric not null default 0 check (bonus >= 0),
  overtime_pay numeric not null default 0 check (overtime_pay >= 0),
  gross_pay numeric not null check (gross_pay >= 0),
  federal_tax numeric not null default 0 check (federal_tax >= 0),
  state_tax numeric not null default 0 check (state_tax >= 0),
  social_security numeric not null default 0 check (social_security >= 0),
  medicare numeric not null default 0 check (medicare >= 0),
  pf_employee numeric not null default 0 check (pf_employee >= 0),
  pf_employer numeric not null default 0 check (pf_employer >= 0),
  esi_employee numeric not null default 0 check (esi_employee >= 0),
  esi_employer numeric not null default 0 check (esi_employer >= 0),
  professional_tax numeric not null default 0 check (professional_tax >= 0),
  gosi_employee numeric not null default 0 check (gosi_employee >= 0),
  gosi_employer numeric not null default 0 check (gosi_employer >= 0),
  other_deductions numeric not null default 0 check (other_deductions >= 0),
  -- Provided in kind, so no part of what is paid out.
  benefits numeric not null default 0 check (benefits >= 0),
  net_pay numeric not null,
  hours_worked numeric check (hours_worked >= 0),
  source text,
  -- The sum behind each figure, in words, and the figures that someone set by hand.
  workings jsonb not null default '{}' check (jsonb_typeof(workings) = 'object'),
  set_by_hand text[] not null default '{}',
  unique (pay_run_id, employee_id),
  -- Whoever writes a line, what is posted from it balances.
  constraint adds_up check (net_pay = gross_pay - federal_tax - state_tax - social_security - medicare - pf_employee
    - esi_employee - professional_tax - gosi_employee - other_deductions),
  constraint parts_of_gross check (bonus + overtime_pay <= gross_pay),
  constraint whole_cents check (gross_pay = round(gross_pay, 2) and net_pay = round(net_pay, 2)
    and pf_employer + esi_employer + gosi_employer = round(pf_employer + esi_employer + gosi_employer, 2))
);
select app.tie_finance_lines('public.ledgra_pay_run_lines', 'pay_run_id', 'ledgra_pay_runs');

create table public.ledgra_payslips (
  like app.finance_record including all,
  pay_run_id uuid not null,
  pay_run_line_id uuid not null,
  employee_id text not null,
  -- The PDF as a data address, and the line that it was written from.
  pdf_data text not null,
  payload jsonb not null default '{}',
  sent_at timestamptz,
  delivered_via text
);
select app.tie_finance_lines('public.ledgra_payslips', 'pay_run_id', 'ledgra_pay_runs');

create table public.ledgra_bank_files (
  like app.finance_record including all,
  pay_run_id uuid not null,
  format text not null check (format in ('ACH', 'SEPA', 'WPS')),
  file_name text not null,
  file_content text not null,
  total_amount numeric not null,
  record_count integer not null,
  generated_at timestamptz not null default now()
);
select app.tie_finance_lines('public.ledgra_bank_files', 'pay_run_id', 'ledgra_pay_runs');

-- ---------------------------------------------------------------- what authorities get

create table public.ledgra_statutory_filings (
  like app.finance_record including all,
  country text not null check (country in ('US', 'IN', 'UK', 'AE', 'SA')),
  form_name text not null check (trim(form_name) <> ''),
  period_start date,
  period_end date not null,
  due_date date,
  amount numeric,
  status text not null default 'draft' check (status in ('draft', 'filed')),
  filed_at timestamptz,
  reference_no text,
  notes text,
  constraint ends_after_start check (period_end >= period_start)
);
select app.tie_finance('public.ledgra_statutory_filings');

create table public.ledgra_year_end_forms (
  like app.finance_record including all,
  country text not null check (country in ('US', 'IN', 'UK', 'AE', 'SA')),
  year integer not null,
  form_name text not null,
  employee_id text not null,
  employee_name text not null,
  -- The year's sums, as they were when the form was made.
  payload jsonb not null default '{}' check (jsonb_typeof(payload) = 'object')
);
select app.tie_finance('public.ledgra_year_end_forms');
create index on public.ledgra_year_end_forms (company_id, year desc, id);

-- ---------------------------------------------------------------- rights and the audit log

do $$
declare v_table regclass;
begin
  foreach v_table in array '{public.ledgra_employees,public.ledgra_tax_tables,public.ledgra_leave_types,public.ledgra_leave_balances,
    public.ledgra_leave_records,public.ledgra_pay_runs,public.ledgra_pay_run_lines,public.ledgra_payslips,public.ledgra_bank_files,
    public.ledgra_statutory_filings,public.ledgra_year_end_forms}'::regclass[]
  loop perform app.protect_finance(v_table, 'payroll.view', 'payroll.edit'); end loop;
end $$;
-- A draft may be thrown away; all else of a pay run happens in the functions.
select app.only_read('public.ledgra_pay_runs');
grant delete on public.ledgra_pay_runs to authenticated;
select app.only_read('public.ledgra_pay_run_lines');
-- What was handed out or sent to the bank stays as it was.
revoke update, delete on public.ledgra_payslips, public.ledgra_bank_files, public.ledgra_year_end_forms from authenticated;
grant update (sent_at, delivered_via) on public.ledgra_payslips to authenticated;

create function app.keep_pay_run() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if not app.has_finance_company(old.company_id) then return old; end if;
  if old.status <> 'draft' then
    raise exception 'Only drafts can be deleted. Take the pay run back first.' using errcode = 'PT409';
  elsif exists (select from public.ledgra_payslips where pay_run_id = old.id and sent_at is not null) then
    raise exception 'People have their payslips of this pay run already, so it stays.' using errcode = 'PT409';
  end if;
  return old;
end $$;
create trigger keep_pay_run before delete on public.ledgra_pay_runs for each row execute function app.keep_pay_run();

-- Numbers of accounts and identity cards are never logged.
select app.audit_finance('public.ledgra_employees', 'employee', 'payroll',
  '{national_id,bank_account_number,bank_routing_number,bank_iban,emirates_id,labour_card_no}');
select app.audit_finance('public.ledgra_tax_tables', 'tax_table', 'payroll');
select app.audit_finance('public.ledgra_leave_records', 'leave', 'payroll');
select app.audit_finance('public.ledgra_pay_runs', 'pay_run', 'payroll');
select app.audit_finance('public.ledgra_bank_files', 'payroll_bank_file', 'payroll', '{file_content}');
select app.audit_finance('public.ledgra_statutory_filings', 'statutory_filing', 'payroll');

select app.announce('public.ledgra_pay_runs');

-- ---------------------------------------------------------------- accounts and postings

alter function app.default_account_codes() rename to default_account_codes_without_pay;
create function app.default_account_codes() returns jsonb language sql immutable set search_path = '' as $$
  select app.default_account_codes_without_pay() || '{
    "wages": "6100", "employer_contributions": "6110", "payroll_taxes": "2310", "net_pay": "2310"
  }'::jsonb
$$;

insert into app.postings values
  ('pay_run_approved', 'wages', 'debit', 'wages'),
  ('pay_run_approved', 'employer', 'debit', 'employer_contributions'),
  ('pay_run_approved', 'net', 'credit', 'net_pay'),
  ('pay_run_approved', 'taxes', 'credit', 'payroll_taxes'),
  ('pay_run_paid', 'net', 'debit', 'net_pay'),
  ('pay_run_paid', 'money', 'credit', 'clearing');

alter function app.standing_document(uuid) rename to standing_document_without_pay;
create function app.standing_document(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce(app.standing_document_without_pay(p_entry_id), (
    select 'pay run ' || run_number from public.ledgra_pay_runs
    where p_entry_id in (journal_entry_id, payment_entry_id) limit 1))
$$;

-- ---------------------------------------------------------------- nobody is paid twice

-- Pay runs of a workspace are written one after another, since its companies share the people of HR.
create function app.lock_pay(p_company_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform pg_advisory_xact_lock(hashtextextended('pay ' || workspace_id, 0)) from public.ledgra_companies where id = p_company_id;
  perform app.lock_books(p_company_id);
end $$;

-- Someone may have been paid under an id of the company's own before HR knew them.
create function app.people_of_hr(p_company_id uuid) returns table (employee_id text, person text)
language sql stable security definer set search_path = '' as $$
  select e.id::text, 'hr-' || h.id
  from public.ledgra_companies c join public.ledgra_companies sister on sister.workspace_id = c.workspace_id
  join public.ledgra_employees e on e.company_id = sister.id
  join public.crewden_employees h on h.id = e.crewden_id and h.workspace_id = c.workspace_id
  where c.id = p_company_id
  union
  select e.id::text, 'hr-' || (min(h.id::text))
  from public.ledgra_companies c join public.ledgra_companies sister on sister.workspace_id = c.workspace_id
  join public.ledgra_employees e on e.company_id = sister.id and e.crewden_id is null
  join public.crewden_employees h on h.workspace_id = c.workspace_id and lower(trim(h.email)) = lower(trim(e.email))
  where c.id = p_company_id and trim(e.email) <> ''
  group by e.id
$$;

-- Everyone who is in another pay run for some of these days, with its number where it is this company's.
create function app.people_in_pay_runs(p_company_id uuid, p_start date, p_end date, p_except uuid)
returns table (person text, run_number text) language sql stable security definer set search_path = '' as $$
  with known as materialized (select * from app.people_of_hr(p_company_id))
  select p.person, min(r.run_number) filter (where r.company_id = p_company_id)
  from public.ledgra_companies c join public.ledgra_companies sister on sister.workspace_id = c.workspace_id
  join public.ledgra_pay_runs r on r.company_id = sister.id
  join public.ledgra_pay_run_lines l on l.pay_run_id = r.id
  left join known k on k.employee_id = l.employee_id
  cross join lateral (select coalesce(k.person, l.employee_id) as person) p
  where c.id = p_company_id and r.id is distinct from p_except
    and r.pay_period_start <= p_end and r.pay_period_end >= p_start
    and (r.company_id = p_company_id or p.person like 'hr-%')
  group by 1
$$;

create function public.ledgra_people_in_pay_runs(p_company_id uuid, p_start date, p_end date, p_except uuid default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return (select coalesce(jsonb_object_agg(person, coalesce(run_number, '')), '{}')
    from app.people_in_pay_runs(p_company_id, p_start, p_end, p_except));
end $$;
select app.offer('public.ledgra_people_in_pay_runs(uuid, date, date, uuid)', 'authenticated');

create function app.refuse_double_pay(r public.ledgra_pay_runs) returns void
language plpgsql stable security definer set search_path = '' as $$
declare v record;
begin
  with known as materialized (select * from app.people_of_hr(r.company_id)), here as (
    select coalesce(k.person, l.employee_id) as person, min(l.employee_name) as name, count(*) as times, min(l.position) as position
    from public.ledgra_pay_run_lines l left join known k on k.employee_id = l.employee_id
    where l.pay_run_id = r.id group by 1
  )
  select h.name, h.times, o.person is not null as is_elsewhere, o.run_number into v
  from here h left join app.people_in_pay_runs(r.company_id, r.pay_period_start, r.pay_period_end, r.id) o using (person)
  where h.times > 1 or o.person is not null order by h.position limit 1;
  if v.is_elsewhere then
    raise exception '% is in % for this period already.', v.name,
      coalesce('pay run ' || v.run_number, 'a pay run of another company') using errcode = 'PT409';
  elsif v.times > 1 then
    raise exception '% is in this pay run twice.', v.name using errcode = 'PT409';
  end if;
end $$;

-- ---------------------------------------------------------------- writing pay runs

create function app.sum_pay_run(p_id uuid) returns public.ledgra_pay_runs
language sql security definer set search_path = '' as $$
  update public.ledgra_pay_runs r set employee_count = s.count, gross_total = s.gross, net_total = s.net,
    withheld_total = s.gross - s.net, employer_total = s.employer
  from (
    select count(*) as count, coalesce(sum(gross_pay), 0) as gross, coalesce(sum(net_pay), 0) as net,
      coalesce(sum(pf_employer + esi_employer + gosi_employer), 0) as employer
    from public.ledgra_pay_run_lines where pay_run_id = p_id
  ) s where r.id = p_id returning r.*
$$;

create function app.take_pay_run(p_id uuid, p_capability text) returns public.ledgra_pay_runs
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_pay_runs;
begin
  select * into v from public.ledgra_pay_runs where id = p_id;
  perform app.require_finance(v.company_id, p_capability);
  perform app.lock_pay(v.company_id);
  select * into v from public.ledgra_pay_runs where id = p_id for update;
  if v.id is null then raise exception 'This pay run no longer exists.' using errcode = 'PT404'; end if;
  return v;
end $$;

create function app.write_pay_line(r public.ledgra_pay_runs, p_line jsonb, p_position int) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.write_row('ledgra_pay_run_lines', p_line
    || jsonb_build_object('company_id', r.company_id, 'pay_run_id', r.id, 'position', p_position));
exception
  when unique_violation then
    raise exception '% is in this pay run twice.', p_line ->> 'employee_name' using errcode = 'PT409';
  when check_violation then
    raise exception 'The figures of % don''t add up.', p_line ->> 'employee_name' using errcode = '23514';
end $$;

-- Saves a draft. The lines that are given take the place of all it had.
create function public.ledgra_save_pay_run(p_company_id uuid, p_run jsonb, p_lines jsonb default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_pay_runs;
  v_line record;
begin
  perform app.require_finance(p_company_id, 'payroll.edit');
  perform app.require_keys(p_run, '{id,country,currency,exchange_rate,pay_frequency,pay_period_start,pay_period_end,payment_date}');
  if jsonb_array_length(p_lines) > 5000 then
    raise exception 'A pay run has at most 5,000 people.' using errcode = '22023';
  elsif p_run ->> 'country' <> all ('{US,IN,UK,AE,SA}') then
    raise exception 'Pay can''t be worked out for this country, so nobody there would be taxed.' using errcode = '22023';
  end if;
  if p_run ->> 'id' is not null then
    v := app.take_pay_run((p_run ->> 'id')::uuid, 'payroll.edit');
    if v.company_id <> p_company_id or v.status <> 'draft' then
      raise exception 'Pay run % is % and stays as it is.', v.run_number, v.status using errcode = 'PT409';
    end if;
    perform app.write_row('ledgra_pay_runs', p_run);
  else
    perform app.lock_pay(p_company_id);
    v.id := app.write_row('ledgra_pay_runs', jsonb_strip_nulls(p_run)
      || jsonb_build_object('company_id', p_company_id, 'run_number', app.next_number(p_company_id, 'pay_run', 'PAY')));
  end if;
  select * into v from public.ledgra_pay_runs where id = v.id;
  if p_lines is not null then
    delete from public.ledgra_pay_run_lines where pay_run_id = v.id;
    for v_line in select line, n from jsonb_array_elements(p_lines) with ordinality l (line, n) loop
      -- New rows always: an id could be that of another company's line.
      perform app.write_pay_line(v, v_line.line - 'id', v_line.n::int);
    end loop;
  end if;
  perform app.refuse_double_pay(v);
  return to_jsonb(app.sum_pay_run(v.id));
end $$;
select app.offer('public.ledgra_save_pay_run(uuid, jsonb, jsonb)', 'authenticated');

-- One line of a draft. Columns that aren't given stay as they are.
create function public.ledgra_save_pay_run_line(p_line jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_old public.ledgra_pay_run_lines;
  v public.ledgra_pay_runs;
begin
  select * into v_old from public.ledgra_pay_run_lines where id = (p_line ->> 'id')::uuid;
  v := app.take_pay_run(v_old.pay_run_id, 'payroll.edit');
  if v.status <> 'draft' then
    raise exception 'Pay run % is % and stays as it is.', v.run_number, v.status using errcode = 'PT409';
  end if;
  perform app.write_pay_line(v, p_line - '{employee_id,employee_name}'::text[], v_old.position);
  perform app.log_finance(v.company_id, 'pay_run_line', v_old.id::text, 'updated',
    jsonb_build_object('pay_run', v.run_number, 'name', v_old.employee_name), 'payroll');
  return to_jsonb(app.sum_pay_run(v.id));
end $$;
select app.offer('public.ledgra_save_pay_run_line(jsonb)', 'authenticated');

-- ---------------------------------------------------------------- approving, paying, taking back

-- Takes a pay run to its next status with all that it posts, or back by one. p_details: net_total, what the
-- caller saw that they approve or pay; to pay, bank_account_id, and where they differ from the run's, date
-- and exchange_rate; to take back, reason.
create function public.ledgra_move_pay_run(p_id uuid, p_status text, p_details jsonb default '{}') returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_pay_runs := app.take_pay_run(p_id, case p_status when 'paid' then 'payroll.post' else 'payroll.approve' end);
  v_is_back constant boolean := v.status = 'paid' or p_status = 'draft';
  v_base constant text := (select base_currency from public.ledgra_companies where id = v.company_id);
  v_negative text;
  v_entry jsonb := jsonb_build_object('reference', v.run_number, 'source_type', 'pay_run', 'source_id', v.id, 'currency', v.currency);
begin
  perform app.require_keys(p_details, '{net_total,bank_account_id,date,exchange_rate,reason}');
  if v.status = p_status then
    raise exception 'Pay run % is % already.', v.run_number, v.status using errcode = 'PT409';
  elsif (p_details ->> 'net_total')::numeric <> v.net_total then
    raise exception 'Someone has changed this pay run since you opened it. Look at it again.' using errcode = 'PT409';
  end if;

  if v_is_back then
    if v.status = 'paid' then
      -- Whoever takes a payment back must be able to make one.
      perform app.require_finance(v.company_id, 'payroll.post');
      update public.ledgra_pay_runs set status = p_status, payment_entry_id = null, bank_account_id = null, paid_at = null, paid_by = null
      where id = p_id;
      if v.payment_entry_id is not null then perform app.reverse_entry(v.payment_entry_id, null, p_details ->> 'reason'); end if;
    else
      update public.ledgra_pay_runs set status = p_status, journal_entry_id = null, approved_at = null, approved_by = null where id = p_id;
      if v.journal_entry_id is not null then perform app.reverse_entry(v.journal_entry_id, null, p_details ->> 'reason'); end if;
    end if;

  elsif p_status = 'approved' then
    if v.employee_count = 0 then raise exception 'Nobody is in this pay run.' using errcode = '23514'; end if;
    select employee_name into v_negative from public.ledgra_pay_run_lines where pay_run_id = p_id and net_pay < 0 order by position limit 1;
    if v_negative is not null then
      raise exception 'More is taken off the pay of % than there is.', v_negative using errcode = '23514';
    end if;
    perform app.refuse_double_pay(v);
    if v.currency <> v_base then
      v.exchange_rate := coalesce(v.exchange_rate, app.exchange_rate(v.company_id, v.currency, v.payment_date));
    end if;
    update public.ledgra_pay_runs set status = p_status, approved_at = now(), approved_by = auth.uid(), exchange_rate = v.exchange_rate,
      journal_entry_id = app.post_parts(v.company_id, v_entry || jsonb_build_object(
          'date', least(v.pay_period_end, v.payment_date), 'description', 'Pay run ' || v.run_number,
          'source_step', 'approved', 'exchange_rate', v.exchange_rate),
        app.part('pay_run_approved', 'wages', v.gross_total, '{"description": "Wages"}')
        || app.part('pay_run_approved', 'employer', v.employer_total, '{"description": "Employer''s contributions"}')
        || app.part('pay_run_approved', 'net', v.net_total, '{"description": "Net pay"}')
        || app.part('pay_run_approved', 'taxes', v.withheld_total + v.employer_total, '{"description": "Taxes and contributions"}'))
    where id = p_id;

  elsif p_status = 'paid' then
    if v.status <> 'approved' then
      raise exception 'A pay run is approved before it is paid.' using errcode = 'PT409';
    elsif coalesce(p_details ->> 'bank_account_id', '') = '' then
      raise exception 'Select the bank account to pay from' using errcode = '23514';
    end if;
    update public.ledgra_pay_runs set status = p_status, paid_at = now(), paid_by = auth.uid(),
      bank_account_id = (p_details ->> 'bank_account_id')::uuid,
      payment_entry_id = app.post_parts(v.company_id, v_entry || jsonb_build_object(
          'date', coalesce((p_details ->> 'date')::date, v.payment_date), 'description', 'Pay run ' || v.run_number || ' paid',
          'source_step', 'paid', 'exchange_rate', case when v.currency <> v_base then coalesce((p_details ->> 'exchange_rate')::numeric,
            app.exchange_rate(v.company_id, v.currency, coalesce((p_details ->> 'date')::date, v.payment_date)), v.exchange_rate) end),
        app.part('pay_run_paid', 'net', v.net_total, jsonb_build_object('description', 'Net pay',
          'base', case when v.currency <> v_base then app.booked_part(v.company_id, v.exchange_rate, 0, v.net_total) end))
        || app.part('pay_run_paid', 'money', v.net_total, jsonb_build_object('account_id', app.money_account(v.company_id, p_details))))
    where id = p_id;
    perform app.tell_finance(v.company_id, 'payroll.run', jsonb_build_object('text', format('Pay run %s is paid.', v.run_number)));
  end if;
  return (select to_jsonb(r) from public.ledgra_pay_runs r where id = p_id);
end $$;
select app.offer('public.ledgra_move_pay_run(uuid, text, jsonb)', 'authenticated');

-- ---------------------------------------------------------------- sums for filings and year-end forms

-- What everyone got, paid and was contributed to in the pay runs paid between two days.
create function public.ledgra_pay_sums(p_company_id uuid, p_country text, p_from date, p_to date) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return (
    select coalesce(jsonb_agg(to_jsonb(s) order by s.employee_name, s.employee_id), '[]') from (
      select l.employee_id, (array_agg(l.employee_name order by r.payment_date desc))[1] as employee_name, count(*) as payslips,
        min(r.currency) as currency, sum(l.gross_pay) as gross_pay, sum(l.federal_tax) as federal_tax, sum(l.state_tax) as state_tax,
        sum(l.social_security) as social_security, sum(l.medicare) as medicare, sum(l.pf_employee) as pf_employee,
        sum(l.pf_employer) as pf_employer, sum(l.esi_employee) as esi_employee, sum(l.esi_employer) as esi_employer,
        sum(l.professional_tax) as professional_tax, sum(l.gosi_employee) as gosi_employee, sum(l.gosi_employer) as gosi_employer,
        sum(l.other_deductions) as other_deductions, sum(l.benefits) as benefits, sum(l.net_pay) as net_pay
      from public.ledgra_pay_runs r join public.ledgra_pay_run_lines l on l.pay_run_id = r.id
      where r.company_id = p_company_id and r.country = p_country and r.status = 'paid' and r.payment_date between p_from and p_to
      group by l.employee_id
    ) s);
end $$;
select app.offer('public.ledgra_pay_sums(uuid, text, date, date)', 'authenticated');
