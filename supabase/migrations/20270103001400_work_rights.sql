-- Whose pay people see, whose hours stay when someone leaves, and what an application for a loan may name.

-- ---------------------------------------------------------------- the pay that HR keeps

-- Whoever sets up a company runs its books, and any editor may set one up. That alone doesn't open the pay of
-- everyone in the workspace: a role does so that comes from an admin of the workspace, or from someone whose
-- own role did.
alter table public.ledgra_members add column is_vouched boolean not null default true;
alter table public.ledgra_members alter column is_vouched set default false;
update public.ledgra_members m set is_vouched = false from public.ledgra_companies c
where c.id = m.company_id and m.created_by = c.created_by and not exists (
  select from public.workspace_members w
  where w.workspace_id = c.workspace_id and w.user_id = c.created_by and app.role_rank(w.role) >= 3);

create function app.vouch_for_member() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.is_vouched := auth.uid() is null
    or exists (select from public.ledgra_members where company_id = new.company_id and user_id = auth.uid() and is_vouched)
    or exists (
      select from public.ledgra_companies c join public.workspace_members w on w.workspace_id = c.workspace_id
      where c.id = new.company_id and w.user_id = auth.uid() and app.role_rank(w.role) >= 3);
  return new;
end $$;
create trigger vouch before insert or update of role, role_id on public.ledgra_members
  for each row execute function app.vouch_for_member();

-- A role that is widened is given anew to everyone who has it.
create function app.vouch_for_role() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_members set role_id = role_id where role_id = new.id;
  return null;
end $$;
create trigger vouch after update of permissions on public.ledgra_roles
  for each row when (old.permissions <> new.permissions) execute function app.vouch_for_role();

-- The workspaces in which the caller may see ('payroll.view') or change ('payroll.edit') the pay that HR keeps.
create function app.my_pay_workspaces(p_capability text) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select app.my_workspaces('admin') || coalesce(array_agg(c.workspace_id), '{}')
  from app.my_finance_roles() mine
  join public.ledgra_members m on m.company_id = mine.company_id and m.user_id = auth.uid() and m.is_vouched
  join public.ledgra_companies c on c.id = mine.company_id
  where app.finance_role_allows(mine.role, mine.permissions, p_capability)
$$;

-- Everyone else reads people without it, and can't write what they don't see.
select app.hide_columns('public.crewden_employees', 'salary', 'notes');
create function app.is_on_payroll(p_hr_id uuid) returns boolean language sql stable security definer set search_path = '' as $$
  select exists (select from public.ledgra_employees where crewden_id = p_hr_id)
$$;
create function app.guard_pay_of_hr() returns trigger language plpgsql set search_path = '' as $$
declare
  v_before constant numeric := case tg_op when 'UPDATE' then old.salary end;
  v_is_renamed constant boolean := tg_op = 'UPDATE' and new.email is distinct from old.email;
begin
  if new.salary is distinct from v_before and not new.workspace_id = any (app.my_pay_workspaces('payroll.edit')) then
    raise exception 'Your role doesn''t allow you to change what people earn.' using errcode = '42501';
  -- Accounts belong to addresses: under a colleague's, someone would pass for them.
  elsif v_is_renamed and app.is_on_payroll(new.id) and not new.workspace_id = any (app.my_pay_workspaces('payroll.edit')) then
    raise exception 'Payroll knows % by this address. Ask whoever looks after pay to change it.', new.first_name using errcode = '42501';
  end if;
  return new;
end $$;
create trigger guard_pay before insert or update on public.crewden_employees for each row
  when (current_user = 'authenticated') execute function app.guard_pay_of_hr();

alter function public.ledgra_hr_people(uuid) set schema app;
alter function app.ledgra_hr_people(uuid) rename to hr_people_with_pay;
revoke all on function app.hr_people_with_pay(uuid) from public, anon, authenticated, service_role;
create function public.ledgra_hr_people(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v_people constant jsonb := app.hr_people_with_pay(p_company_id);
begin
  if exists (select from public.ledgra_companies where id = p_company_id and workspace_id = any (app.my_pay_workspaces('payroll.view'))) then
    return v_people;
  end if;
  return (select coalesce(jsonb_agg(person || '{"salary": null, "notes": null}' order by n), '[]')
    from jsonb_array_elements(v_people) with ordinality p (person, n));
end $$;
select app.offer('public.ledgra_hr_people(uuid)', 'authenticated');

-- ---------------------------------------------------------------- the log of pay

-- What someone changed tells what others earn, also after they no longer look after pay.
drop policy read on public.ledgra_audit_log;
create policy read on public.ledgra_audit_log for select to authenticated using (
  company_id = any (case area
    when 'access' then (select app.my_finance_companies('admin'))::uuid[]
    when 'payroll' then (select app.my_finance_companies('payroll.view'))::uuid[]
    else (select app.my_finance_companies('accounting.view'))::uuid[]
  end)
  or user_id = (select auth.uid()) and area <> 'payroll' and company_id = any ((select app.my_finance_companies())::uuid[])
);

-- Numbers are never logged, but that one was changed is: an account exchanged for the day on which the bank's
-- file is made would leave no trace.
create function app.log_pay_details() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_old constant jsonb := to_jsonb(old);
  v_new constant jsonb := to_jsonb(new);
  v_changed constant text[] := array(select column_name from unnest(tg_argv) column_name where v_new -> column_name <> v_old -> column_name);
begin
  if v_changed <> '{}' then
    perform app.log_finance(new.company_id, 'employee', new.id::text, 'updated',
      jsonb_build_object('name', new.name, 'changed', v_changed), 'payroll');
  end if;
  return null;
end $$;
create trigger log_details after update on public.ledgra_employees for each row execute function app.log_pay_details(
  'national_id', 'bank_account_number', 'bank_routing_number', 'bank_iban', 'emirates_id', 'labour_card_no');

-- ---------------------------------------------------------------- leave

-- The row rules are asked after this one. Whoever they refuse must not learn from it who is on leave.
create or replace function app.guard_unpaid_leave() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if (auth.uid() is null or new.company_id = any (app.my_finance_companies('payroll.edit'))) and exists (
    select from public.ledgra_leave_records
    where company_id = new.company_id and employee_id = new.employee_id and unpaid and id <> new.id
      and start_date <= new.end_date and end_date >= new.start_date
  ) then
    raise exception 'Leave without pay is recorded for some of these days already.' using errcode = '23514';
  end if;
  return new;
end $$;

-- ---------------------------------------------------------------- pay runs

-- One person under two spellings of their id would be paid twice.
create function app.spell_employee_id() returns trigger language plpgsql set search_path = '' as $$
begin
  new.employee_id := lower(trim(new.employee_id));
  return new;
end $$;
create trigger spell_id before insert or update of employee_id on public.ledgra_pay_run_lines
  for each row execute function app.spell_employee_id();

-- A window that was left open knows the pay run as it was. What it makes for the bank or for people says what
-- was approved, or isn't made.
create function app.guard_pay_paper() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v constant jsonb := to_jsonb(new);
  r public.ledgra_pay_runs;
begin
  -- The row rules refuse everyone else, who learns nothing about the pay run here.
  if not new.company_id = any (app.my_finance_companies('payroll.edit')) then return new; end if;
  select * into r from public.ledgra_pay_runs where id = new.pay_run_id and company_id = new.company_id for share;
  if r.status = 'draft' or (v ->> 'total_amount')::numeric <> r.net_total or v ? 'pay_run_line_id' and not exists (
    select from public.ledgra_pay_run_lines
    where id = (v ->> 'pay_run_line_id')::uuid and pay_run_id = r.id and employee_id = v ->> 'employee_id')
  then
    raise exception 'Someone has changed this pay run since you opened it. Look at it again.' using errcode = 'PT409';
  end if;
  return new;
end $$;
create trigger guard_paper before insert on public.ledgra_bank_files for each row execute function app.guard_pay_paper();
create trigger guard_paper before insert on public.ledgra_payslips for each row execute function app.guard_pay_paper();
-- Whoever pays opens the file under the name that it was given.
alter table public.ledgra_bank_files add constraint name_of_a_bank_file
  check (file_name ~* '^[a-z0-9-]+\.(ach|xml|sif)$') not valid;

-- As before, but that a payment settles the account in which the pay is owed.
create or replace function public.ledgra_move_pay_run(p_id uuid, p_status text, p_details jsonb default '{}') returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_pay_runs := app.take_pay_run(p_id, case p_status when 'paid' then 'payroll.post' else 'payroll.approve' end);
  v_is_back constant boolean := v.status = 'paid' or p_status = 'draft';
  v_base constant text := (select base_currency from public.ledgra_companies where id = v.company_id);
  v_negative text;
  -- The company may have chosen another account for net pay since it was approved.
  v_owed_in constant uuid := (select account_id from public.ledgra_journal_lines
    where journal_entry_id = v.journal_entry_id and description = 'Net pay' limit 1);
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
        app.part('pay_run_paid', 'net', v.net_total, jsonb_build_object('description', 'Net pay', 'account_id', v_owed_in,
          'base', case when v.currency <> v_base then app.booked_part(v.company_id, v.exchange_rate, 0, v.net_total) end))
        || app.part('pay_run_paid', 'money', v.net_total, jsonb_build_object('account_id', app.money_account(v.company_id, p_details))))
    where id = p_id;
    perform app.tell_finance(v.company_id, 'payroll.run', jsonb_build_object('text', format('Pay run %s is paid.', v.run_number)));
  end if;
  return (select to_jsonb(r) from public.ledgra_pay_runs r where id = p_id);
end $$;

-- ---------------------------------------------------------------- those who left

-- What people did stays when they leave, and so does the name by which their colleagues knew them.
create table public.former_colleagues (
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  user_id uuid not null,
  name text not null,
  primary key (workspace_id, user_id)
);
create index on public.former_colleagues (user_id);
select app.lock_table('public.former_colleagues');
select app.only_read('public.former_colleagues');
create policy read on public.former_colleagues for select to authenticated using (
  workspace_id = any ((select app.my_workspaces())::uuid[]) and workspace_id <> all ((select app.my_narrow_workspaces())::uuid[]));

create function app.keep_names(p_user_id uuid, p_workspace_id uuid default null) returns void
language sql security definer set search_path = '' as $$
  insert into public.former_colleagues (workspace_id, user_id, name)
  select m.workspace_id, m.user_id, coalesce(nullif(trim(p.display_name), ''), split_part(p.email, '@', 1))
  from public.workspace_members m join public.workspaces w on w.id = m.workspace_id join public.profiles p on p.user_id = m.user_id
  where m.user_id = p_user_id and (p_workspace_id is null or m.workspace_id = p_workspace_id)
    and coalesce(nullif(trim(p.display_name), ''), p.email) is not null
  on conflict (workspace_id, user_id) do update set name = excluded.name
$$;

-- Nobody else hands in someone's hours, and only what was handed in is approved and billed.
create function app.hand_in_hours(p_user_id uuid, p_workspace_id uuid default null) returns void
language sql security definer set search_path = '' as $$
  -- A timer that nobody can stop has no hours, and would keep them from starting one elsewhere.
  delete from public.ledgra_time_entries e using public.ledgra_companies c
  where c.id = e.company_id and e.user_id = p_user_id and (p_workspace_id is null or c.workspace_id = p_workspace_id)
    and e.timer_started_at is not null;
  with open as (
    select e.id, e.company_id, e.date, e.hours from public.ledgra_time_entries e
    join public.ledgra_companies c on c.id = e.company_id join public.workspaces w on w.id = c.workspace_id
    where e.user_id = p_user_id and (p_workspace_id is null or c.workspace_id = p_workspace_id)
      and e.approval_status = 'unsubmitted' and e.invoice_id is null and e.timer_started_at is null
  ), sheets as (
    insert into public.ledgra_timesheet_approvals (company_id, created_by, user_id, period_start, period_end, total_hours, notes)
    select company_id, null, p_user_id, min(date), max(date), sum(hours), 'Handed in when they left.' from open group by company_id
    returning id, company_id
  )
  update public.ledgra_time_entries e set approval_id = s.id, approval_status = 'pending'
  from open o join sheets s on s.company_id = o.company_id where e.id = o.id
$$;

create function app.see_off_member() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.keep_names(old.user_id, old.workspace_id);
  perform app.hand_in_hours(old.user_id, old.workspace_id);
  return old;
end $$;
create trigger see_off before delete on public.workspace_members for each row execute function app.see_off_member();

-- An account's places in workspaces end after its profile, so its name is kept before either goes.
create function app.see_off_account() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.keep_names(old.id);
  perform app.hand_in_hours(old.id);
  return old;
end $$;
create trigger see_off before delete on auth.users for each row execute function app.see_off_account();

create or replace function app.person_label(p_user_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select coalesce(nullif(trim(display_name), ''), email) from public.profiles where user_id = p_user_id),
    (select min(name) from public.former_colleagues where user_id = p_user_id),
    left(p_user_id::text, 8))
$$;

-- Hours are billed and approved long after. They keep the id of whoever worked them, though no account has it.
alter table public.ledgra_time_entries drop constraint ledgra_time_entries_user_id_fkey;
alter table public.ledgra_timesheet_approvals drop constraint ledgra_timesheet_approvals_user_id_fkey;

-- ---------------------------------------------------------------- what an application holds

-- Papers lie in the application's own folder, which closes when it is handed in. One that lay elsewhere could
-- be exchanged after the decision.
create function app.are_papers_of(p_id uuid, p_papers jsonb) returns boolean language sql immutable set search_path = '' as $$
  select not exists (
    select from jsonb_array_elements(p_papers) paper
    where not coalesce(starts_with(paper ->> 'key', 'loans/' || p_id || '/'), false))
$$;
alter table public.ledgra_loan_applications
  add constraint own_papers check (app.are_papers_of(id, papers)) not valid,
  -- Reviewers read all applications at once.
  add constraint short_texts check (length(concat(legal_name, trade_name, registration_number, country, industry, website, loan_type,
    contact_name, contact_title, contact_email, contact_phone)) <= 5000 and length(papers::text) <= 50000) not valid;

-- ---------------------------------------------------------------- days

-- Among days are "infinity" and some before our era. No page can write them, so one such row takes the whole list
-- from everyone who opens it.
create function app.keep_days_of_our_time(p_table regclass) returns void language plpgsql set search_path = '' as $$
declare
  v_columns constant text := (
    select string_agg(quote_ident(attname), ', ') from pg_attribute
    where attrelid = p_table and attnum > 0 and not attisdropped and attgenerated = '' and atttypid = 'date'::regtype);
begin
  if v_columns is null then return; end if;
  execute format('alter table %1$s add constraint days_of_our_time
    check (least(%2$s) >= ''1900-01-01'' and greatest(%2$s) <= ''2999-12-31'') not valid', p_table, v_columns);
end $$;
select app.keep_days_of_our_time(oid::regclass) from pg_class
where relnamespace = 'public'::regnamespace and relkind = 'r' and (relname like 'ledgra\_%' or relname = 'crewden_employees');

-- Every later table of a finance company, too.
alter function app.protect_finance(regclass, text, text) rename to protect_finance_amounts;
create function app.protect_finance(p_table regclass, p_read text, p_write text) returns void
language plpgsql set search_path = '' as $$
begin
  perform app.protect_finance_amounts(p_table, p_read, p_write);
  perform app.keep_days_of_our_time(p_table);
end $$;
