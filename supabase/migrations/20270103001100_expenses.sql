-- Expenses: who hands them in, who agrees, what that posts, and how they are paid back.

-- ---------------------------------------------------------------- an area of their own

-- People without a place in the books hand in expenses too, so these are an area by themselves: "view" and
-- "edit" are for one's own, "approve" for everyone's. Whoever has a right to purchases has it here as well.
create or replace function app.finance_areas() returns text[] language sql immutable set search_path = '' as $$
  select '{sales,purchases,expenses,banking,accounting,payroll,reports,settings}'::text[]
$$;

create or replace function app.finance_role_allows(p_role text, p_permissions jsonb, p_capability text) returns boolean
language sql immutable set search_path = '' as $$
  select case
    when p_role = 'ledgra_admin' then true
    when p_capability = 'admin' then false
    when p_permissions is not null then
      coalesce(p_permissions -> split_part(p_capability, '.', 1) ? split_part(p_capability, '.', 2), false)
      or split_part(p_capability, '.', 1) = 'expenses' and coalesce(p_permissions -> 'purchases' ? split_part(p_capability, '.', 2), false)
    when split_part(p_capability, '.', 1) = 'payroll' then false
    when split_part(p_capability, '.', 2) = 'view' then p_role is not null
    when split_part(p_capability, '.', 2) in ('edit', 'post') then
      p_role = 'ledgra_bookkeeper' and split_part(p_capability, '.', 1) <> 'settings'
    else false
  end
$$;

-- ---------------------------------------------------------------- who sees what

-- The documents that wait, or waited, for the caller's word.
create function app.my_documents_to_approve() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct document_id), '{}') from public.ledgra_approval_requests
  where auth.uid() = any (approver_ids) and company_id = any (app.my_finance_companies())
$$;
create index on public.ledgra_approval_requests using gin (approver_ids);

create policy read_own on public.ledgra_approval_requests for select to authenticated
  using ((created_by = (select auth.uid()) or (select auth.uid()) = any (approver_ids))
    and company_id = any ((select app.my_finance_companies())::uuid[]));

-- People know who decides about their expenses, also those who see nobody else of the workspace.
create function app.my_approvers() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct id), '{}') from (
    select unnest(approver_ids) as id from public.ledgra_approval_requests where created_by = auth.uid()
    union all select approved_by from public.ledgra_expenses where submitted_by = auth.uid()) people
$$;
create index on public.ledgra_approval_requests (created_by);
create policy read_approvers on public.profiles for select to authenticated
  using (user_id = any ((select app.my_approvers())::uuid[]));

create policy read_own on public.ledgra_expenses for select to authenticated
  using (submitted_by = (select auth.uid()) and company_id = any ((select app.my_finance_companies('expenses.view'))::uuid[]));
create policy read_to_approve on public.ledgra_expenses for select to authenticated
  using (company_id = any ((select app.my_finance_companies('expenses.approve'))::uuid[])
    or id = any ((select app.my_documents_to_approve())::uuid[]));
-- What isn't handed in yet is nobody else's business.
create policy hide_drafts on public.ledgra_expenses as restrictive for select to authenticated
  using (submitted_at is not null or status <> 'pending' or submitted_by is null or submitted_by = (select auth.uid()));
create index on public.ledgra_expenses (submitted_by, company_id);
create index on public.ledgra_expenses (company_id, date desc, id);
create index on public.ledgra_expenses (receipt_url) where receipt_url is not null;

-- An expense that was turned down can be agreed to after all, and an agreed one turned down.
drop trigger guard_status on public.ledgra_expenses;
select app.allow_steps('public.ledgra_expenses', '{"pending": ["approved", "rejected"], "rejected": ["pending", "approved"],
  "approved": ["pending", "rejected", "reimbursed"], "reimbursed": ["approved"]}');
select app.audit_finance('public.ledgra_expenses', 'expense', 'accounting', '{receipt_hash,policy_violations}');

-- ---------------------------------------------------------------- mileage

create table public.ledgra_mileage_rates (
  like app.finance_record including all,
  name text not null check (trim(name) <> ''),
  rate_per_unit numeric not null check (rate_per_unit >= 0),
  unit text not null default 'km' check (unit in ('mile', 'km')),
  currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$'),
  effective_from date,
  effective_to date check (effective_to >= effective_from),
  is_active boolean not null default true
);
select app.tie_finance('public.ledgra_mileage_rates');
select app.protect_finance('public.ledgra_mileage_rates', 'purchases.view', 'purchases.edit');
select app.show_to_finance('public.ledgra_mileage_rates');
select app.audit_finance('public.ledgra_mileage_rates', 'mileage_rate');

create table public.ledgra_mileage_trips (
  like app.finance_record including all,
  user_id uuid default auth.uid() references auth.users (id) on delete set null,
  -- Ids of people come from two places, so they are texts.
  employee_id text,
  project_id uuid,
  trip_date date not null,
  origin text,
  destination text,
  -- There and back, where both were driven.
  distance numeric not null check (distance > 0),
  unit text not null check (unit in ('mile', 'km')),
  rate_id uuid not null,
  rate_per_unit numeric not null default 0,
  amount numeric not null default 0,
  purpose text,
  status text not null default 'logged' check (status in ('logged', 'expensed')),
  expense_id uuid
);
select app.tie_finance('public.ledgra_mileage_trips', '{"project_id": "ledgra_projects", "rate_id": "ledgra_mileage_rates",
  "expense_id": "ledgra_expenses"}');
create index on public.ledgra_mileage_trips (company_id, trip_date desc, id);
select app.protect_finance('public.ledgra_mileage_trips', 'purchases.view', 'purchases.edit');
create policy read_own on public.ledgra_mileage_trips for select to authenticated
  using (user_id = (select auth.uid()) and company_id = any ((select app.my_finance_companies('expenses.view'))::uuid[]));
drop policy add on public.ledgra_mileage_trips;
drop policy change on public.ledgra_mileage_trips;
drop policy remove on public.ledgra_mileage_trips;
create policy add on public.ledgra_mileage_trips for insert to authenticated
  with check (user_id = (select auth.uid()) and company_id = any ((select app.my_finance_companies('expenses.edit'))::uuid[]));
create policy change on public.ledgra_mileage_trips for update to authenticated
  using (user_id = (select auth.uid()) and expense_id is null and company_id = any ((select app.my_finance_companies('expenses.edit'))::uuid[]));
create policy remove on public.ledgra_mileage_trips for delete to authenticated
  using (user_id = (select auth.uid()) and expense_id is null and company_id = any ((select app.my_finance_companies('expenses.edit'))::uuid[]));
-- What a trip comes to and what became of it is not theirs to say.
revoke insert, update on public.ledgra_mileage_trips from authenticated;
grant insert (id, company_id, employee_id, project_id, trip_date, origin, destination, distance, unit, rate_id, purpose)
  on public.ledgra_mileage_trips to authenticated;
grant update (employee_id, project_id, trip_date, origin, destination, distance, unit, rate_id, purpose)
  on public.ledgra_mileage_trips to authenticated;

-- A trip is priced to the cent at the rate that was chosen for it. src/lib/expenses/mileage.ts does the same on screen.
create function app.price_trip() returns trigger language plpgsql security definer set search_path = '' as $$
declare r public.ledgra_mileage_rates;
begin
  select * into r from public.ledgra_mileage_rates where id = new.rate_id and company_id = new.company_id;
  if r.id is null then
    raise exception 'No active rate covers this date — add or extend a mileage rate' using errcode = '23514';
  elsif r.unit <> new.unit then
    raise exception 'Selected rate is per %, trip is in %', r.unit, new.unit using errcode = '23514';
  end if;
  new.rate_per_unit := r.rate_per_unit;
  new.amount := round(new.distance * r.rate_per_unit, app.booked_digits(r.currency));
  return new;
end $$;
create trigger price_trip before insert or update of distance, unit, rate_id on public.ledgra_mileage_trips
  for each row execute function app.price_trip();

-- ---------------------------------------------------------------- where people are paid back

create table public.ledgra_payout_accounts (
  like app.finance_record including all,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  account_holder text not null check (trim(account_holder) <> ''),
  iban text check (iban ~ '^[A-Z]{2}[0-9]{2}[A-Z0-9]{8,30}$'),
  bic text check (bic ~ '^[A-Z0-9]{8}([A-Z0-9]{3})?$'),
  account_number text,
  routing_number text,
  unique (company_id, user_id),
  -- An IBAN names the bank too; a plain number needs the bank's beside it.
  constraint payable check (iban is not null or coalesce(trim(account_number), '') <> '' and coalesce(trim(routing_number), '') <> '')
);
select app.tie_finance('public.ledgra_payout_accounts');
select app.protect_finance('public.ledgra_payout_accounts', 'purchases.post', 'purchases.post');
create policy read_own on public.ledgra_payout_accounts for select to authenticated
  using (user_id = (select auth.uid()) and company_id = any ((select app.my_finance_companies('expenses.view'))::uuid[]));
create policy add_own on public.ledgra_payout_accounts for insert to authenticated
  with check (user_id = (select auth.uid()) and company_id = any ((select app.my_finance_companies('expenses.edit'))::uuid[]));
create policy change_own on public.ledgra_payout_accounts for update to authenticated
  using (user_id = (select auth.uid()) and company_id = any ((select app.my_finance_companies('expenses.edit'))::uuid[]));
-- Whoever changes where someone's money goes is to be seen, and the numbers aren't.
create function app.log_payout_account() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.log_finance(new.company_id, 'payout_account', new.id::text, case tg_op when 'INSERT' then 'created' else 'updated' end,
    jsonb_build_object('of', new.user_id), 'access');
  return null;
end $$;
create trigger log_payout_account after insert or update on public.ledgra_payout_accounts
  for each row execute function app.log_payout_account();

-- ---------------------------------------------------------------- runs

create table public.ledgra_reimbursement_runs (
  like app.finance_record including all,
  run_number text not null,
  payment_date date not null,
  bank_account_id uuid,
  currency text not null check (currency ~ '^[A-Z]{3}$'),
  exchange_rate numeric check (exchange_rate > 0),
  status text not null default 'draft',
  payment_method text not null default 'bank_transfer' check (payment_method in ('bank_transfer', 'cheque', 'cash')),
  total_amount numeric not null default 0,
  line_count integer not null default 0,
  employee_count integer not null default 0,
  notes text,
  journal_entry_id uuid,
  processed_at timestamptz,
  exported_at timestamptz,
  unique (company_id, run_number)
);
select app.tie_finance('public.ledgra_reimbursement_runs', '{"bank_account_id": "ledgra_bank_accounts", "journal_entry_id": "ledgra_journal_entries"}');
select app.allow_steps('public.ledgra_reimbursement_runs', '{"draft": ["approved", "cancelled"],
  "approved": ["draft", "cancelled", "processed", "partially_failed"], "partially_failed": ["processed", "cancelled"],
  "processed": ["cancelled"], "cancelled": []}');
select app.number_documents('reimbursement_run', 'public.ledgra_reimbursement_runs', 'run_number');

create table public.ledgra_reimbursement_run_lines (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  run_id uuid not null,
  expense_id uuid not null,
  employee_user_id uuid references auth.users (id) on delete set null,
  amount numeric not null check (amount > 0),
  reimbursed_at timestamptz,
  failed_reason text check (length(failed_reason) <= 240),
  -- Until its run is called off, an expense can't be in another one.
  is_held boolean not null default true,
  created_at timestamptz not null default clock_timestamp()
);
select app.tie_finance_lines('public.ledgra_reimbursement_run_lines', 'run_id', 'ledgra_reimbursement_runs', '{"expense_id": "ledgra_expenses"}');
create unique index one_run_for_an_expense on public.ledgra_reimbursement_run_lines (expense_id) where is_held;
create index on public.ledgra_reimbursement_run_lines (employee_user_id);

select app.protect_finance('public.ledgra_reimbursement_runs', 'purchases.view', 'purchases.edit');
select app.protect_finance('public.ledgra_reimbursement_run_lines', 'purchases.view', 'purchases.edit');
select app.only_read('public.ledgra_reimbursement_runs');
select app.only_read('public.ledgra_reimbursement_run_lines');
create policy read_own on public.ledgra_reimbursement_run_lines for select to authenticated
  using (employee_user_id = (select auth.uid()) and company_id = any ((select app.my_finance_companies('expenses.view'))::uuid[]));

select app.announce('public.ledgra_mileage_trips', 'public.ledgra_reimbursement_runs');

insert into app.postings values
  ('expense', 'cost', 'debit', 'purchases'),
  ('expense', 'tax', 'debit', 'input_tax'),
  ('expense', 'owed', 'credit', 'employee_reimbursements'),
  ('expense', 'money', 'credit', 'clearing'),
  ('reimbursement', 'owed', 'debit', 'employee_reimbursements'),
  ('reimbursement', 'money', 'credit', 'clearing');

-- Their entries go with them, and not by themselves.
alter function app.standing_document(uuid) rename to standing_document_but_expenses;
create function app.standing_document(p_entry_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select coalesce(app.standing_document_but_expenses(p_entry_id), (
    select 'an approved expense' from public.ledgra_expenses where journal_entry_id = p_entry_id
    union all
    select 'reimbursement run ' || r.run_number from public.ledgra_journal_entries e join public.ledgra_reimbursement_runs r on r.id = e.source_id
    where e.id = p_entry_id and e.source_type = 'reimbursement_run' and r.status <> 'cancelled'
    limit 1))
$$;

-- ---------------------------------------------------------------- who agrees

-- Whether it is the caller's turn to decide on a request.
create function app.may_decide(r public.ledgra_approval_requests) returns boolean language sql stable security definer set search_path = '' as $$
  select r.status = 'pending' and r.created_by is distinct from auth.uid() and coalesce(case r.mode
    when 'sequential' then r.approver_ids[r.current_level + 1] = auth.uid()
    else auth.uid() = any (r.approver_ids) and not exists (
      select from jsonb_array_elements(r.decisions) d where (d ->> 'user_id')::uuid = auth.uid()) end, false)
$$;

-- As before, but for people who approve expenses and have no other place in the books, too. The books are taken
-- first, since the last word on an expense posts it.
create or replace function public.ledgra_decide_approval(p_request_id uuid, p_decision text, p_comment text default null)
returns setof public.ledgra_approval_requests language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_approval_requests;
  v_status text := 'pending';
begin
  select * into r from public.ledgra_approval_requests where id = p_request_id;
  if r.id is null then raise exception 'Request not found' using errcode = 'PT404'; end if;
  perform app.require_finance(r.company_id, case r.document_type when 'expense' then null else 'purchases.view' end);
  perform app.lock_books(r.company_id);
  select * into r from public.ledgra_approval_requests where id = p_request_id for update;
  if p_decision not in ('approved', 'rejected') then
    raise exception 'A request is approved or rejected.' using errcode = '22023';
  elsif not coalesce(app.may_decide(r), false) then
    raise exception 'You are not authorized to decide on this request right now.' using errcode = '42501';
  end if;
  r.decisions := r.decisions || jsonb_build_object('user_id', auth.uid(), 'decision', p_decision,
    'comment', nullif(trim(p_comment), ''), 'at', now(), 'level', r.current_level);
  if p_decision = 'rejected' then
    v_status := 'rejected';
  elsif r.mode = 'sequential' then
    r.current_level := r.current_level + 1;
    if r.current_level >= cardinality(r.approver_ids) then v_status := 'approved'; end if;
  elsif jsonb_array_length(r.decisions) >= (select count(distinct id) from unnest(r.approver_ids) id) then
    v_status := 'approved';
  end if;
  update public.ledgra_approval_requests set decisions = r.decisions, current_level = r.current_level, status = v_status,
    completed_at = case when v_status <> 'pending' then now() end where id = r.id;
  perform app.log_finance(r.company_id, r.document_type, r.document_id::text, p_decision, jsonb_build_object('comment', nullif(trim(p_comment), '')));
  return query select * from public.ledgra_approval_requests where id = r.id;
end $$;

-- Asks those whom a rule names. Where none applies, or it names nobody else, an administrator decides.
create function app.put_up(p_company_id uuid, p_type text, p_id uuid, p_amount numeric, p_by uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  r constant public.ledgra_approval_rules := app.approval_rule(p_company_id, p_type, p_amount);
  v_approvers constant uuid[] := array_remove(r.approver_ids, p_by);
begin
  if r.id is null or v_approvers = '{}' or exists (
    select from public.ledgra_approval_requests where document_id = p_id and status in ('pending', 'approved')) then return; end if;
  insert into public.ledgra_approval_requests (company_id, rule_id, document_type, document_id, amount, approver_ids, mode, created_by)
  values (p_company_id, r.id, p_type, p_id, p_amount, v_approvers, r.mode, p_by);
end $$;

create function app.end_requests(p_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.ledgra_approval_requests set status = 'cancelled', completed_at = coalesce(completed_at, now())
  where document_id = p_id and status in ('pending', 'approved')
$$;

-- Whether anyone but the caller could agree in this company.
create function app.others_may_approve(p_company_id uuid, p_capability text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.ledgra_companies c
    join public.workspace_members w on w.workspace_id = c.workspace_id and w.user_id <> auth.uid()
    left join public.ledgra_members m on m.company_id = c.id and m.user_id = w.user_id
    left join public.ledgra_roles r on r.id = m.role_id
    where c.id = p_company_id
      and (app.role_rank(w.role) >= 3 or app.finance_role_allows(m.role, r.permissions, p_capability)))
$$;

-- Refuses whoever may not decide here. Nobody agrees to what they asked for themselves, unless the company
-- has nobody else who could: a founder on their own is paid back too, and the log says how.
create function app.require_decider(p_company_id uuid, p_capability text, p_type text, p_id uuid, p_by uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, p_capability);
  if p_by is distinct from auth.uid() then return; end if;
  if app.others_may_approve(p_company_id, p_capability) then
    raise exception 'Nobody approves their own %. Someone else who may approve has to decide.',
      case p_type when 'expense' then 'expenses' else 'reimbursement runs' end using errcode = '42501';
  end if;
  perform app.log_finance(p_company_id, p_type, p_id::text, 'approved by the only approver');
end $$;

-- Takes the caller's yes. True where that settles it; false where it was one step of a request, which goes on
-- by itself once everyone agreed.
create function app.agree(p_company_id uuid, p_capability text, p_type text, p_id uuid, p_by uuid, p_amount numeric) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_approval_requests;
  v_refusal text;
begin
  select * into r from public.ledgra_approval_requests where document_id = p_id and status = 'pending';
  if r.id is not null and app.may_decide(r) then
    perform public.ledgra_decide_approval(r.id, 'approved');
    return false;
  end if;
  perform app.require_decider(p_company_id, p_capability, p_type, p_id, p_by);
  v_refusal := app.approval_refusal(p_company_id, p_type, p_id, p_amount);
  if v_refusal is not null then raise exception '%', v_refusal using errcode = 'PT409', detail = 'approval'; end if;
  return true;
end $$;

-- ---------------------------------------------------------------- handing in

-- What an expense comes to for the rules of approval: at the company's own rate where it has one, so that a
-- typed one doesn't carry an amount below a threshold.
create function app.expense_worth(e public.ledgra_expenses) returns numeric language sql stable security definer set search_path = '' as $$
  select app.approval_amount(e.company_id, e.currency, coalesce(case when e.exchange_rate is not null then
    app.exchange_rate(e.company_id, e.currency, e.date) end, e.exchange_rate), e.amount)
$$;

create function app.expense_for_change(p_id uuid) returns public.ledgra_expenses language plpgsql security definer set search_path = '' as $$
declare e public.ledgra_expenses;
begin
  select * into e from public.ledgra_expenses where id = p_id;
  if e.id is null then raise exception 'Expense not found' using errcode = 'PT404'; end if;
  perform app.lock_books(e.company_id);
  select * into e from public.ledgra_expenses where id = p_id for update;
  if e.id is null then raise exception 'Expense not found' using errcode = 'PT404'; end if;
  return e;
end $$;

-- Saves an expense and, where asked to, hands it in. Of a stored one only what is given changes.
create function app.save_expense(p_company_id uuid, p_expense jsonb, p_submit boolean) returns public.ledgra_expenses
language plpgsql security definer set search_path = '' as $$
declare
  v_old public.ledgra_expenses;
  v public.ledgra_expenses;
  v_base constant text := (select base_currency from public.ledgra_companies where id = p_company_id);
begin
  perform app.require_keys(p_expense, '{id,date,amount,tax_amount,currency,exchange_rate,description,category_account_id,'
    'payment_account_id,contact_id,notes,is_billable,project_id,receipt_url,receipt_hash,payment_source,policy_violations}');
  if p_expense ->> 'id' is not null then
    v_old := app.expense_for_change((p_expense ->> 'id')::uuid);
    if v_old.company_id <> p_company_id then raise exception 'Expense not found' using errcode = 'PT404'; end if;
    if v_old.submitted_by is distinct from auth.uid() and not v_old.id = any (app.my_documents_to_approve())
      and not p_company_id = any (app.my_finance_companies('purchases.edit') || app.my_finance_companies('expenses.approve')) then
      raise exception 'You may only change your own expenses.' using errcode = '42501';
    elsif v_old.status not in ('pending', 'rejected') then
      raise exception 'This expense is %, so it stays as it is. Reject it to have it changed.', v_old.status using errcode = 'PT409';
    end if;
  else
    perform app.lock_books(p_company_id);
    v_old.id := gen_random_uuid();
    v_old.company_id := p_company_id;
    v_old.created_by := auth.uid();
    v_old.created_at := clock_timestamp();
    v_old.submitted_by := auth.uid();
    v_old.status := 'pending';
    v_old.tax_amount := 0;
    v_old.currency := v_base;
    v_old.is_billable := false;
    v_old.payment_source := 'personal_card';
    v_old.policy_violations := '[]';
  end if;
  v := jsonb_populate_record(v_old, p_expense);
  v.updated_at := now();
  v.description := trim(v.description);
  v.currency := upper(v.currency);
  v.amount := round(v.amount, app.booked_digits(v.currency));
  v.tax_amount := round(coalesce(v.tax_amount, 0), app.booked_digits(v.currency));
  if v.currency = v_base then v.exchange_rate := null; end if;
  if v.date is null or v.date not between '1900-01-01' and '2999-12-31' then
    raise exception 'Enter the date of the expense' using errcode = '23514';
  elsif not coalesce(v.amount > 0, false) then
    raise exception 'Amount must be greater than zero' using errcode = '23514';
  elsif coalesce(v.description, '') = '' then
    raise exception 'Description is required' using errcode = '23514';
  elsif v.tax_amount > v.amount then
    raise exception 'Tax amount cannot exceed total amount' using errcode = '23514';
  -- Whoever decides opens it, so it leads to a file that was handed in here and nowhere else.
  elsif v.receipt_url is distinct from v_old.receipt_url and v.receipt_url
    !~ format('^receipts/%s/(%s|%s)/[^/]+$', p_company_id, v.submitted_by, auth.uid())
  then
    raise exception 'This file isn''t a receipt of this expense.' using errcode = '22023';
  end if;
  if p_submit and v_old.submitted_by is not distinct from auth.uid() then
    v.status := 'pending';
    v.rejected_reason := null;
    v.submitted_at := case when v_old.status = 'pending' then coalesce(v_old.submitted_at, now()) else now() end;
  end if;

  insert into public.ledgra_expenses select v.* on conflict (id) do update set
    date = excluded.date, amount = excluded.amount, tax_amount = excluded.tax_amount, currency = excluded.currency,
    exchange_rate = excluded.exchange_rate, description = excluded.description, category_account_id = excluded.category_account_id,
    payment_account_id = excluded.payment_account_id, contact_id = excluded.contact_id, notes = excluded.notes,
    is_billable = excluded.is_billable, project_id = excluded.project_id, status = excluded.status, submitted_at = excluded.submitted_at,
    rejected_reason = excluded.rejected_reason, receipt_url = excluded.receipt_url, receipt_hash = excluded.receipt_hash,
    payment_source = excluded.payment_source, policy_violations = excluded.policy_violations
  returning * into v;

  -- What was agreed to is this amount, of this kind.
  if (v.amount, v.currency, v.exchange_rate, v.payment_source) is distinct from
    (v_old.amount, v_old.currency, v_old.exchange_rate, v_old.payment_source) or v.status <> v_old.status
  then
    perform app.end_requests(v.id);
  end if;
  if v.status = 'pending' and v.submitted_at is not null then
    perform app.put_up(p_company_id, 'expense', v.id, app.expense_worth(v), v.submitted_by);
    -- Where a rule names someone, the request tells of itself.
    if (v_old.status <> 'pending' or v_old.submitted_at is null)
      and not exists (select from public.ledgra_approval_requests where document_id = v.id and status = 'pending')
    then
      perform app.tell_finance(p_company_id, 'approval.requested', jsonb_build_object('id', v.id, 'document_id', v.id,
        'text', format('An expense waits for an approval: %s, %s.', v.description, app.money_text(p_company_id, v.amount, v.currency))));
    end if;
  end if;
  return v;
end $$;

create function public.ledgra_save_expense(p_company_id uuid, p_expense jsonb, p_submit boolean default true)
returns public.ledgra_expenses language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, case when p_expense ->> 'id' is null then 'expenses.edit' end);
  return app.save_expense(p_company_id, p_expense, p_submit);
end $$;
select app.offer('public.ledgra_save_expense(uuid, jsonb, boolean)', 'authenticated');

-- Earlier expenses that look like this one, among those that the caller sees.
create function public.ledgra_similar_expenses(p_company_id uuid, p_expense jsonb) returns setof public.ledgra_expenses
language sql stable set search_path = '' as $$
  select * from public.ledgra_expenses
  where company_id = p_company_id and status <> 'rejected' and date = (p_expense ->> 'date')::date
    and id is distinct from (p_expense ->> 'id')::uuid
    and (receipt_hash = p_expense ->> 'receipt_hash' or amount = (p_expense ->> 'amount')::numeric and currency = p_expense ->> 'currency'
      and lower(trim(description)) = lower(trim(p_expense ->> 'description')))
  order by created_at desc, id limit 20
$$;
select app.offer('public.ledgra_similar_expenses(uuid, jsonb)', 'authenticated');

-- What the caller's expenses come to, or everyone's for whoever sees them.
create function public.ledgra_expense_stats(p_company_id uuid, p_month date)
returns table (status text, currency text, is_flagged boolean, is_this_month boolean, count bigint, amount numeric)
language sql stable set search_path = '' as $$
  select case when status = 'pending' and submitted_at is null and submitted_by is not null then 'draft' else status end,
    currency, policy_violations <> '[]', date >= p_month and date < p_month + interval '1 month', count(*), sum(amount)
  from public.ledgra_expenses where company_id = p_company_id group by 1, 2, 3, 4
$$;
select app.offer('public.ledgra_expense_stats(uuid, date)', 'authenticated');

-- ---------------------------------------------------------------- deciding

-- Posts an expense that was agreed to: what it cost and the tax in it, against the account it was paid from or
-- what the company now owes the person.
create function app.approve_expense(p_id uuid) returns public.ledgra_expenses language plpgsql security definer set search_path = '' as $$
declare
  e public.ledgra_expenses := app.expense_for_change(p_id);
  v_base constant text := (select base_currency from public.ledgra_companies where id = e.company_id);
  v_is_owed constant boolean := e.payment_source = 'personal_card';
  v_account uuid;
begin
  if e.status = 'approved' then
    raise exception 'Already approved' using errcode = 'PT409';
  elsif e.status = 'reimbursed' then
    raise exception 'Already reimbursed' using errcode = 'PT409';
  elsif e.status = 'pending' and e.submitted_at is null and e.submitted_by is not null then
    raise exception 'This expense isn''t handed in yet.' using errcode = 'PT409';
  elsif e.category_account_id is null then
    raise exception 'Set a category before approving' using errcode = '23514';
  elsif e.tax_amount > 0 and app.posting_account(e.company_id, 'input_tax') is null then
    raise exception 'Input VAT account (code 1410) is required when tax > 0' using errcode = '23514';
  end if;
  if v_is_owed then
    v_account := app.posting_account(e.company_id, 'employee_reimbursements');
    if v_account is null then
      raise exception 'Add account code 2300 — Employee Reimbursements Payable to your chart of accounts before approving personal-card expenses'
        using errcode = '23514';
    end if;
  elsif e.payment_account_id is null then
    raise exception 'Payment account is required for company-card and cash expenses' using errcode = '23514';
  else
    v_account := app.money_account(e.company_id, jsonb_build_object('account_id', e.payment_account_id));
  end if;
  if e.currency <> v_base then
    e.exchange_rate := coalesce(e.exchange_rate, app.exchange_rate(e.company_id, e.currency, e.date));
    if e.exchange_rate is null then
      raise exception 'Enter the exchange rate of % on %.', e.currency, e.date using errcode = '23514';
    end if;
  end if;

  e.journal_entry_id := app.post_parts(e.company_id, jsonb_build_object('date', e.date, 'description', 'Expense approval: ' || e.description,
      'reference', 'EXP-' || left(e.id::text, 8), 'source_type', 'expense', 'source_id', e.id, 'currency', e.currency,
      'exchange_rate', e.exchange_rate, 'contact_id', e.contact_id),
    app.part('expense', 'cost', e.amount - e.tax_amount, jsonb_build_object('account_id', e.category_account_id,
        'project_id', e.project_id, 'description', e.description))
      || app.part('expense', 'tax', e.tax_amount, jsonb_build_object('description', 'Input VAT — ' || e.description))
      || app.part('expense', case when v_is_owed then 'owed' else 'money' end, e.amount,
        jsonb_build_object('account_id', v_account, 'description', e.description)));
  update public.ledgra_expenses set status = 'approved', approved_by = auth.uid(), approved_at = now(), rejected_reason = null,
    exchange_rate = e.exchange_rate, journal_entry_id = e.journal_entry_id
  where id = p_id returning * into e;
  return e;
end $$;

-- The caller agrees. An expense with further approvers stays pending until the last of them does.
create function public.ledgra_approve_expense(p_id uuid) returns public.ledgra_expenses
language plpgsql security definer set search_path = '' as $$
declare e public.ledgra_expenses;
begin
  select * into e from public.ledgra_expenses where id = p_id;
  perform app.require_finance(e.company_id, null);
  e := app.expense_for_change(p_id);
  if e.status not in ('approved', 'reimbursed') and not app.agree(e.company_id, 'expenses.approve', 'expense', p_id, e.submitted_by,
    app.expense_worth(e))
  then
    select * into e from public.ledgra_expenses where id = p_id;
    return e;
  end if;
  perform app.require_finance(e.company_id, 'expenses.approve');
  e := app.approve_expense(p_id);
  update public.ledgra_approval_requests set status = 'cancelled', completed_at = now() where document_id = p_id and status = 'pending';
  return e;
end $$;
select app.offer('public.ledgra_approve_expense(uuid)', 'authenticated');

-- Turns an expense down. What it had posted is taken back.
create function app.reject_expense(p_id uuid, p_reason text) returns public.ledgra_expenses language plpgsql security definer set search_path = '' as $$
declare
  e public.ledgra_expenses := app.expense_for_change(p_id);
  v_run text;
begin
  if e.status = 'reimbursed' then
    raise exception 'Already reimbursed' using errcode = 'PT409';
  elsif e.status = 'approved' then
    select r.run_number into v_run from public.ledgra_reimbursement_run_lines l join public.ledgra_reimbursement_runs r on r.id = l.run_id
    where l.expense_id = p_id and l.is_held and r.status in ('approved', 'partially_failed');
    if v_run is not null then
      raise exception 'This expense is about to be paid with run %. Take it out of the run first.', v_run using errcode = 'PT409';
    end if;
    if e.journal_entry_id is not null then perform app.reverse_entry(e.journal_entry_id, null, p_reason); end if;
  end if;
  update public.ledgra_expenses set status = 'rejected', rejected_reason = p_reason, journal_entry_id = null, approved_by = null, approved_at = null
  where id = p_id returning * into e;
  return e;
end $$;

create function public.ledgra_reject_expense(p_id uuid, p_reason text) returns public.ledgra_expenses
language plpgsql security definer set search_path = '' as $$
declare
  v_reason constant text := trim(p_reason);
  e public.ledgra_expenses;
  r public.ledgra_approval_requests;
begin
  select * into e from public.ledgra_expenses where id = p_id;
  perform app.require_finance(e.company_id, null);
  if coalesce(v_reason, '') = '' then
    raise exception 'Provide a rejection reason' using errcode = '23514';
  end if;
  e := app.expense_for_change(p_id);
  select * into r from public.ledgra_approval_requests where document_id = p_id and status = 'pending';
  if r.id is not null and app.may_decide(r) then
    perform public.ledgra_decide_approval(r.id, 'rejected', v_reason);
    select * into e from public.ledgra_expenses where id = p_id;
    return e;
  end if;
  perform app.require_decider(e.company_id, 'expenses.approve', 'expense', p_id, e.submitted_by);
  perform app.end_requests(p_id);
  return app.reject_expense(p_id, v_reason);
end $$;
select app.offer('public.ledgra_reject_expense(uuid, text)', 'authenticated');

create function public.ledgra_delete_expense(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare e public.ledgra_expenses;
begin
  select * into e from public.ledgra_expenses where id = p_id;
  perform app.require_finance(e.company_id, null);
  if e.submitted_by is distinct from auth.uid() then perform app.require_finance(e.company_id, 'purchases.edit'); end if;
  e := app.expense_for_change(p_id);
  if e.status in ('approved', 'reimbursed') then
    raise exception '% expenses cannot be deleted — reject and create an adjustment instead', initcap(e.status) using errcode = 'PT409';
  end if;
  -- Its trip can be expensed again, and runs that were called off, or not yet agreed to, forget it.
  update public.ledgra_mileage_trips set expense_id = null, status = 'logged' where expense_id = p_id;
  perform app.drop_run_line(id) from public.ledgra_reimbursement_run_lines where expense_id = p_id;
  perform app.end_requests(p_id);
  delete from public.ledgra_expenses where id = p_id;
end $$;
select app.offer('public.ledgra_delete_expense(uuid)', 'authenticated');

-- Makes the expense of a trip, at what its rate is today.
create function public.ledgra_expense_trip(p_trip_id uuid, p_expense jsonb) returns public.ledgra_expenses
language plpgsql security definer set search_path = '' as $$
declare
  t public.ledgra_mileage_trips;
  r public.ledgra_mileage_rates;
  e public.ledgra_expenses;
begin
  select * into t from public.ledgra_mileage_trips where id = p_trip_id;
  perform app.require_finance(t.company_id, 'expenses.edit');
  perform app.lock_books(t.company_id);
  select * into t from public.ledgra_mileage_trips where id = p_trip_id for update;
  if t.user_id is distinct from auth.uid() then
    raise exception 'Whoever drove hands in the expense.' using errcode = '42501';
  elsif t.expense_id is not null then
    raise exception 'Already converted' using errcode = 'PT409';
  end if;
  select * into r from public.ledgra_mileage_rates where id = t.rate_id;
  if r.id is null then
    raise exception 'Original rate has been removed — re-log the trip' using errcode = 'PT409';
  end if;
  e := app.save_expense(t.company_id, p_expense - 'id' || jsonb_build_object('date', t.trip_date, 'currency', r.currency,
    'amount', t.distance * r.rate_per_unit, 'tax_amount', 0, 'payment_source', 'personal_card', 'project_id', t.project_id), true);
  update public.ledgra_mileage_trips set expense_id = e.id, status = 'expensed' where id = p_trip_id;
  return e;
end $$;
select app.offer('public.ledgra_expense_trip(uuid, jsonb)', 'authenticated');

-- ---------------------------------------------------------------- paying back

create function app.run_for_change(p_id uuid) returns public.ledgra_reimbursement_runs language plpgsql security definer set search_path = '' as $$
declare r public.ledgra_reimbursement_runs;
begin
  select * into r from public.ledgra_reimbursement_runs where id = p_id;
  if r.id is null then raise exception 'Reimbursement run not found' using errcode = 'PT404'; end if;
  perform app.lock_books(r.company_id);
  select * into r from public.ledgra_reimbursement_runs where id = p_id for update;
  if r.id is null then raise exception 'Reimbursement run not found' using errcode = 'PT404'; end if;
  return r;
end $$;

create function app.sum_up_run(p_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.ledgra_reimbursement_runs set (total_amount, line_count, employee_count) = (
    select coalesce(sum(amount), 0), count(*), count(distinct employee_user_id)
    from public.ledgra_reimbursement_run_lines where run_id = p_id)
  where id = p_id
$$;

create function app.set_run_status(r public.ledgra_reimbursement_runs, p_status text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_reimbursement_runs set status = p_status where id = r.id;
  perform app.log_finance(r.company_id, 'reimbursement_run', r.id::text, 'reimbursement_run_' || p_status,
    jsonb_build_object('from', r.status, 'to', p_status));
end $$;

-- Takes an expense out of its run. A run whose other expenses are all paid is done then.
create function app.drop_run_line(p_line_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare r public.ledgra_reimbursement_runs;
begin
  select r.* into r from public.ledgra_reimbursement_run_lines l join public.ledgra_reimbursement_runs r on r.id = l.run_id where l.id = p_line_id;
  delete from public.ledgra_reimbursement_run_lines where id = p_line_id;
  perform app.sum_up_run(r.id);
  if r.status = 'partially_failed' and not exists (
    select from public.ledgra_reimbursement_run_lines where run_id = r.id and reimbursed_at is null)
  then
    -- Nothing was paid at all where its last expense goes.
    perform app.set_run_status(r, case when r.journal_entry_id is null then 'cancelled' else 'processed' end);
    update public.ledgra_reimbursement_runs set processed_at = now() where id = r.id and status = 'processed';
  end if;
end $$;

-- Why an expense can't be paid back in a currency, or null. src/lib/expenses/reimbursements.ts says the same on screen.
create function app.reimbursement_refusal(e public.ledgra_expenses, p_currency text) returns text language sql immutable set search_path = '' as $$
  select case
    when e.status = 'reimbursed' then 'Already reimbursed'
    when e.status <> 'approved' then 'Only approved expenses can be reimbursed'
    when e.payment_source <> 'personal_card' then 'Only personal-card expenses are reimbursable'
    when e.submitted_by is null then 'Missing submitter — cannot route reimbursement'
    when e.amount <= 0 then 'Amount must be greater than zero'
    when e.currency <> p_currency then format('Expense currency %s doesn''t match run currency %s', e.currency, p_currency)
    -- As it may have come from elsewhere: nothing in the books says that it is owed.
    when e.journal_entry_id is null then 'Not posted to the ledger — reject it and approve it again'
  end
$$;

-- Gathers expenses in a new run, or anew in a draft. An expense that is in one run can't be in another.
create function public.ledgra_save_reimbursement_run(p_company_id uuid, p_run jsonb, p_expense_ids uuid[])
returns public.ledgra_reimbursement_runs language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_reimbursement_runs;
  v_is_new constant boolean := p_run ->> 'id' is null;
  v record;
begin
  perform app.require_finance(p_company_id, 'purchases.edit');
  perform app.require_keys(p_run, '{id,payment_date,bank_account_id,currency,exchange_rate,payment_method,notes}');
  perform app.lock_books(p_company_id);
  if v_is_new then
    r.id := gen_random_uuid();
    r.company_id := p_company_id;
    r.created_by := auth.uid();
    r.created_at := clock_timestamp();
    r.status := 'draft';
    r.payment_method := 'bank_transfer';
    r.total_amount := 0;
    r.line_count := 0;
    r.employee_count := 0;
  else
    r := app.run_for_change((p_run ->> 'id')::uuid);
    if r.company_id <> p_company_id then raise exception 'Reimbursement run not found' using errcode = 'PT404'; end if;
    if r.status <> 'draft' then raise exception 'Only drafts can be changed.' using errcode = 'PT409'; end if;
  end if;
  r := jsonb_populate_record(r, p_run);
  r.updated_at := now();
  r.currency := upper(r.currency);
  if r.currency = (select base_currency from public.ledgra_companies where id = p_company_id) then r.exchange_rate := null; end if;
  if r.payment_date is null then
    raise exception 'Pick a payment date' using errcode = '23514';
  elsif r.currency is null then
    raise exception 'Currency is required' using errcode = '23514';
  elsif r.payment_method = 'bank_transfer' and r.bank_account_id is null then
    raise exception 'Select the bank account to pay from' using errcode = '23514';
  elsif coalesce(cardinality(p_expense_ids), 0) = 0 then
    raise exception 'Add at least one expense' using errcode = '23514';
  elsif cardinality(p_expense_ids) > 5000 then
    raise exception 'A run has at most 5,000 expenses.' using errcode = '22023';
  end if;

  select * into v from (
    select left(coalesce(e.description, 'Expense'), 40) as name, case
      when e.id is null then 'Expense missing from current data'
      when count(*) over (partition by ids.id) > 1 then 'Expense listed twice'
      when held.run_number is not null then 'already in run ' || held.run_number
      else app.reimbursement_refusal(e, r.currency) end as refusal
    from unnest(p_expense_ids) ids (id)
    left join public.ledgra_expenses e on e.id = ids.id and e.company_id = p_company_id
    left join lateral (
      select o.run_number from public.ledgra_reimbursement_run_lines l join public.ledgra_reimbursement_runs o on o.id = l.run_id
      where l.expense_id = e.id and l.is_held and l.run_id <> r.id
    ) held on true
  ) found where refusal is not null limit 1;
  if v.refusal is not null then raise exception '%: %', v.name, v.refusal using errcode = 'PT409'; end if;

  if v_is_new then
    r.run_number := app.next_number(p_company_id, 'reimbursement_run', 'REIMB');
    insert into public.ledgra_reimbursement_runs select r.*;
  else
    update public.ledgra_reimbursement_runs set payment_date = r.payment_date, bank_account_id = r.bank_account_id, currency = r.currency,
      exchange_rate = r.exchange_rate, payment_method = r.payment_method, notes = r.notes where id = r.id;
    delete from public.ledgra_reimbursement_run_lines where run_id = r.id;
    perform app.end_requests(r.id);
  end if;
  insert into public.ledgra_reimbursement_run_lines (company_id, run_id, expense_id, employee_user_id, amount)
  select p_company_id, r.id, e.id, e.submitted_by, e.amount from public.ledgra_expenses e where e.id = any (p_expense_ids) order by e.date, e.id;
  perform app.sum_up_run(r.id);
  select * into r from public.ledgra_reimbursement_runs where id = r.id;
  if v_is_new then
    perform app.log_finance(p_company_id, 'reimbursement_run', r.id::text, 'reimbursement_run_created', jsonb_build_object(
      'run_number', r.run_number, 'line_count', r.line_count, 'employee_count', r.employee_count, 'total', r.total_amount,
      'payment_method', r.payment_method));
  end if;
  perform app.put_up(p_company_id, 'reimbursement', r.id, app.approval_amount(p_company_id, r.currency, r.exchange_rate, r.total_amount), r.created_by);
  return r;
end $$;
select app.offer('public.ledgra_save_reimbursement_run(uuid, jsonb, uuid[])', 'authenticated');

-- Approves a run, takes it back to a draft, or calls it off. Calling off one that was paid takes its entries back,
-- as when the bank returns the money, and its expenses are owed again.
create function public.ledgra_move_reimbursement_run(p_id uuid, p_status text) returns public.ledgra_reimbursement_runs
language plpgsql security definer set search_path = '' as $$
declare r public.ledgra_reimbursement_runs;
begin
  select * into r from public.ledgra_reimbursement_runs where id = p_id;
  perform app.require_finance(r.company_id, 'purchases.view');
  r := app.run_for_change(p_id);
  if not (case p_status when 'approved' then r.status = 'draft' when 'draft' then r.status = 'approved'
    when 'cancelled' then r.status <> 'cancelled' else false end)
  then
    raise exception 'Cannot move reimbursement run from % to %', r.status, p_status using errcode = 'PT409', detail = 'status';
  end if;
  if p_status = 'approved' then
    if app.agree(r.company_id, 'purchases.approve', 'reimbursement', p_id, r.created_by,
      app.approval_amount(r.company_id, r.currency, r.exchange_rate, r.total_amount))
    then
      perform app.set_run_status(r, 'approved');
      update public.ledgra_approval_requests set status = 'cancelled', completed_at = now() where document_id = p_id and status = 'pending';
    end if;
  else
    perform app.require_finance(r.company_id, case when r.status in ('processed', 'partially_failed') then 'purchases.post' else 'purchases.edit' end);
    perform app.end_requests(p_id);
    if p_status = 'cancelled' then
      perform app.reverse_entry(id, null, 'Reimbursement run ' || r.run_number || ' taken back') from public.ledgra_journal_entries
      where company_id = r.company_id and source_type = 'reimbursement_run' and source_id = p_id and is_posted and reversal_id is null;
      update public.ledgra_expenses set status = 'approved'
      where id in (select expense_id from public.ledgra_reimbursement_run_lines where run_id = p_id and reimbursed_at is not null);
      update public.ledgra_reimbursement_run_lines set is_held = false, reimbursed_at = null where run_id = p_id;
    end if;
    perform app.set_run_status(r, p_status);
    if p_status = 'draft' then
      perform app.put_up(r.company_id, 'reimbursement', p_id, app.approval_amount(r.company_id, r.currency, r.exchange_rate, r.total_amount), r.created_by);
    end if;
  end if;
  select * into r from public.ledgra_reimbursement_runs where id = p_id;
  return r;
end $$;
select app.offer('public.ledgra_move_reimbursement_run(uuid, text)', 'authenticated');

-- Takes an expense out of a run that hasn't paid it.
create function public.ledgra_remove_run_line(p_line_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  l public.ledgra_reimbursement_run_lines;
  r public.ledgra_reimbursement_runs;
begin
  select * into l from public.ledgra_reimbursement_run_lines where id = p_line_id;
  perform app.require_finance(l.company_id, 'purchases.edit');
  r := app.run_for_change(l.run_id);
  select * into l from public.ledgra_reimbursement_run_lines where id = p_line_id for update;
  if l.id is null then return; end if;
  if r.status not in ('draft', 'partially_failed') or l.reimbursed_at is not null then
    raise exception 'This expense stays in the run.' using errcode = 'PT409';
  end if;
  perform app.drop_run_line(p_line_id);
end $$;
select app.offer('public.ledgra_remove_run_line(uuid)', 'authenticated');

-- Pays what is still open in a run: one entry clears what is owed to each person against the account that pays,
-- at the rate at which it was booked, and holds exactly the expenses that are marked as paid with it.
create function public.ledgra_process_reimbursement_run(p_id uuid, p_bank_account_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_reimbursement_runs;
  v_base text;
  v_account uuid;
  v_rate numeric;
  v_parts jsonb;
  v_paid uuid[];
  v_total numeric;
  v_failed int;
  v_passes int;
  v_entry uuid;
  v_status text;
  v_now constant timestamptz := now();
begin
  select * into r from public.ledgra_reimbursement_runs where id = p_id;
  perform app.require_finance(r.company_id, 'purchases.post');
  r := app.run_for_change(p_id);
  r.bank_account_id := coalesce(r.bank_account_id, p_bank_account_id);
  if r.status not in ('approved', 'partially_failed') then
    raise exception 'Approve the run before processing' using errcode = 'PT409';
  elsif r.bank_account_id is null and r.payment_method <> 'cash' then
    raise exception 'Pick a bank account on the run before processing' using errcode = '23514';
  elsif not exists (select from public.ledgra_reimbursement_run_lines where run_id = p_id and reimbursed_at is null) then
    raise exception 'Nothing left to process' using errcode = 'PT409';
  elsif app.posting_account(r.company_id, 'employee_reimbursements') is null then
    raise exception 'Add account code 2300 — Employee Reimbursements Payable to your chart of accounts' using errcode = '23514';
  elsif r.bank_account_id is null then
    raise exception 'Bank account is not linked to a ledger account' using errcode = '23514';
  end if;
  v_account := app.money_account(r.company_id, jsonb_build_object('bank_account_id', r.bank_account_id));
  select base_currency into v_base from public.ledgra_companies where id = r.company_id;
  if r.currency <> v_base then
    v_rate := coalesce(r.exchange_rate, app.exchange_rate(r.company_id, r.currency, r.payment_date));
    if v_rate is null then
      raise exception 'Enter the exchange rate of % on %.', r.currency, r.payment_date using errcode = '23514';
    end if;
  end if;

  -- An expense may have changed since the run was made.
  perform from public.ledgra_expenses where id in (
    select expense_id from public.ledgra_reimbursement_run_lines where run_id = p_id and reimbursed_at is null) order by id for update;
  update public.ledgra_reimbursement_run_lines l set failed_reason = left(coalesce(app.reimbursement_refusal(e, r.currency),
    case when e.amount <> l.amount then format('The amount was changed to %s', to_char(e.amount, 'FM999999999999990.00'))
      when e.submitted_by is distinct from l.employee_user_id then 'Missing submitter — cannot route reimbursement' end), 240)
  from public.ledgra_expenses e where e.id = l.expense_id and l.run_id = p_id and l.reimbursed_at is null;

  with open as (
    select l.id, l.amount, l.employee_user_id, owed.account_id, owed.base_credit,
      coalesce(nullif(trim(p.display_name), ''), nullif(trim(p.email), ''), 'Unknown employee') as name
    from public.ledgra_reimbursement_run_lines l
    join public.ledgra_expenses e on e.id = l.expense_id
    -- It is owed on the account that its own entry used; the company may have chosen another one since.
    join lateral (select account_id, base_credit from public.ledgra_journal_lines
      where journal_entry_id = e.journal_entry_id and credit > 0 order by position desc limit 1) owed on true
    left join public.profiles p on p.user_id = l.employee_user_id
    where l.run_id = p_id and l.reimbursed_at is null and l.failed_reason is null
  ), people as (
    select employee_user_id, account_id, name, sum(amount) as amount, sum(base_credit) as base, count(*) as count
    from open group by 1, 2, 3
  )
  select (select coalesce(array_agg(id), '{}') from open), (select coalesce(sum(amount), 0) from open),
    (select coalesce(jsonb_agg(jsonb_build_object('step', 'reimbursement', 'part', 'owed', 'amount', amount, 'account_id', account_id,
      'base', case when r.currency <> v_base then base end,
      'description', format('%s — %s (%s expense%s)', r.run_number, name, count, case when count <> 1 then 's' end))
      order by amount desc, name, employee_user_id), '[]') from people)
  into v_paid, v_total, v_parts;

  if v_paid <> '{}' then
    select count(*) into v_passes from public.ledgra_journal_entries
    where company_id = r.company_id and source_type = 'reimbursement_run' and source_id = p_id;
    v_entry := app.post_parts(r.company_id, jsonb_build_object('date', r.payment_date, 'description', 'Reimbursement run ' || r.run_number,
        'source_type', 'reimbursement_run', 'source_id', p_id, 'source_step', case when v_passes > 0 then 'pass ' || v_passes + 1 else '' end,
        'reference', r.run_number, 'currency', r.currency, 'exchange_rate', v_rate),
      v_parts || app.part('reimbursement', 'money', v_total,
        jsonb_build_object('account_id', v_account, 'description', r.run_number || ' — bank disbursement')));
    update public.ledgra_expenses set status = 'reimbursed'
    where id in (select expense_id from public.ledgra_reimbursement_run_lines where id = any (v_paid));
    update public.ledgra_reimbursement_run_lines set reimbursed_at = v_now where id = any (v_paid);
  end if;
  select count(*) into v_failed from public.ledgra_reimbursement_run_lines where run_id = p_id and reimbursed_at is null;
  v_status := case when v_failed = 0 then 'processed' else 'partially_failed' end;
  update public.ledgra_reimbursement_runs set status = v_status, bank_account_id = r.bank_account_id, exchange_rate = v_rate,
    journal_entry_id = coalesce(v_entry, journal_entry_id), processed_at = case when v_failed = 0 then v_now else processed_at end
  where id = p_id;
  perform app.log_finance(r.company_id, 'reimbursement_run', p_id::text, 'reimbursement_run_' || v_status, jsonb_build_object(
    'succeeded', cardinality(v_paid), 'failed', v_failed, 'total_lines', r.line_count, 'journal_entry_id', v_entry));
  return jsonb_build_object('succeeded', cardinality(v_paid), 'failed', v_failed);
end $$;
select app.offer('public.ledgra_process_reimbursement_run(uuid, uuid)', 'authenticated');

create function public.ledgra_delete_reimbursement_run(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare r public.ledgra_reimbursement_runs;
begin
  select * into r from public.ledgra_reimbursement_runs where id = p_id;
  perform app.require_finance(r.company_id, 'purchases.edit');
  r := app.run_for_change(p_id);
  if r.status not in ('draft', 'cancelled') then
    raise exception 'Only draft or cancelled runs can be deleted' using errcode = 'PT409';
  elsif r.journal_entry_id is not null then
    raise exception 'This run was paid and taken back. It stays with its entries.' using errcode = 'PT409';
  end if;
  perform app.end_requests(p_id);
  delete from public.ledgra_reimbursement_runs where id = p_id;
  perform app.log_finance(r.company_id, 'reimbursement_run', p_id::text, 'reimbursement_run_deleted', jsonb_build_object('run_number', r.run_number));
end $$;
select app.offer('public.ledgra_delete_reimbursement_run(uuid)', 'authenticated');

-- Notes that a run's file was taken to the bank.
create function public.ledgra_note_reimbursement_exported(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v_company constant uuid := (select company_id from public.ledgra_reimbursement_runs where id = p_id);
begin
  perform app.require_finance(v_company, 'purchases.post');
  update public.ledgra_reimbursement_runs set exported_at = now() where id = p_id;
  perform app.log_finance(v_company, 'reimbursement_run', p_id::text, 'reimbursement_run_exported', jsonb_build_object('at', now()));
end $$;
select app.offer('public.ledgra_note_reimbursement_exported(uuid)', 'authenticated');

-- The last word of the approvers takes effect at once, or is refused with the reason.
create function app.follow_decision() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.document_type = 'expense' then
    if new.status = 'approved' then
      perform app.approve_expense(new.document_id);
    else
      perform app.reject_expense(new.document_id, coalesce(new.decisions -> -1 ->> 'comment', 'Not approved'));
    end if;
  elsif new.status = 'approved' then
    perform app.set_run_status(r, 'approved') from public.ledgra_reimbursement_runs r where r.id = new.document_id and r.status = 'draft';
  end if;
  return null;
end $$;
create trigger follow_decision after update of status on public.ledgra_approval_requests for each row
  when (old.status = 'pending' and new.status in ('approved', 'rejected') and new.document_type in ('expense', 'reimbursement'))
  execute function app.follow_decision();

-- ---------------------------------------------------------------- receipts

-- A receipt lies in the folder of whoever handed it in: receipts/<company>/<person>/<file>. They see it, and so
-- does whoever sees the expense. Once that is approved, the picture is what it is proved by and stays as it is.
create function app.may_use_receipts(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path
    cross join lateral (select string_to_array(path, '/') as parts, substr(path, length(split_part(path, '/', 1)) + length('/fiscora/') + 1) as key) p
    where parts[2] = 'fiscora' and parts[3] = 'receipts' and not exists (
      select from public.ledgra_companies c
      where c.id::text = parts[4] and c.workspace_id::text = parts[1] and case
        when p_write then parts[5] = auth.uid()::text and c.id = any (app.my_finance_companies('expenses.edit')) and not exists (
          select from public.ledgra_expenses e where e.receipt_url = key and e.status in ('approved', 'reimbursed'))
        else parts[5] = auth.uid()::text and c.id = any (app.my_finance_companies('expenses.view'))
          or c.id = any (app.my_finance_companies('purchases.view')) or c.id = any (app.my_finance_companies('expenses.approve'))
          or exists (select from public.ledgra_expenses e where e.receipt_url = key and e.id = any (app.my_documents_to_approve())) end))
$$;
create or replace function public.may_use_files(p_paths text[], p_write boolean default false) returns boolean
language sql stable security definer set search_path = '' as $$
  select app.may_use_equity_files(p_paths, p_write) and app.may_use_finance_files(p_paths) and app.may_use_entry_files(p_paths, p_write)
    and app.may_use_receipts(p_paths, p_write)
$$;
