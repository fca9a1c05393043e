-- Accounts that a company chooses by their code have their default where that setting has it.
alter table app.default_accounts alter code drop not null;
update app.default_accounts set code = null where setting is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.setting(p_app text, p_settings jsonb, variadic p_path text[]) returns text
language sql immutable set search_path = '' as $$
  select coalesce(nullif(p_settings #>> p_path, ''), app.setting_defaults() #>> (p_app || p_path))
$$;

create or replace function app.default_account(p_company_id uuid, p_purpose text) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare
  v app.default_accounts;
  v_settings jsonb;
  v_code text;
begin
  select * into v from app.default_accounts where purpose = p_purpose;
  if v.purpose is null then raise exception 'There is no default account for "%".', p_purpose; end if;
  select settings into v_settings from public.ledgra_companies where id = p_company_id;
  v_code := coalesce(nullif(trim(v_settings #>> v.setting), ''), v.code, app.setting_defaults() #>> array_prepend('fiscora', v.setting));
  return (
    select id from public.ledgra_accounts
    where company_id = p_company_id and is_active
      and (id::text = v_settings #>> array['default_accounts', p_purpose] or lower(trim(code)) = lower(v_code))
    order by id::text = v_settings #>> array['default_accounts', p_purpose] desc nulls last limit 1);
end $$;

create or replace function public.ledgra_match_bank_lines(p_line_id uuid, p_candidate_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_bank_transactions;
  c public.ledgra_bank_transactions;
  b record;
  v_more numeric;
  v_rounding uuid;
begin
  perform app.require_finance((select company_id from public.ledgra_bank_transactions where id = p_line_id), 'banking.edit');
  v := app.take_bank_line(p_line_id);
  c := app.take_bank_line(p_candidate_id);
  perform app.require_open_line(v);
  if v.from_books or not c.from_books then
    raise exception 'A bank''s line is matched with one that the books wrote.' using errcode = '23514';
  elsif c.matched_to is not null or c.journal_entry_id is null or c.status <> 'posted' or c.is_reconciled then
    raise exception 'That posting is matched already.' using errcode = 'PT409', detail = 'matched';
  elsif (v.bank_account_id, v.txn_type) is distinct from (c.bank_account_id, c.txn_type) then
    raise exception 'Both lines have to be of the same account and direction.' using errcode = '23514';
  elsif v.amount <> c.amount then
    select a.account_id, a.currency, o.base_currency, o.settings into b
    from public.ledgra_bank_accounts a join public.ledgra_companies o on o.id = a.company_id where a.id = v.bank_account_id;
    if abs(v.amount - c.amount) > app.setting('fiscora', b.settings, 'banking', 'reconciliation_tolerance_amount')::numeric then
      raise exception 'These amounts differ by more than the tolerance of the banking defaults.' using errcode = '23514';
    end if;
    perform app.require_finance(v.company_id, 'banking.post');
    v_rounding := app.account_by_code(v.company_id, app.setting('fiscora', b.settings, 'banking', 'default_rounding_account'));
    if v_rounding is null then
      raise exception 'Choose an account for rounding in the banking defaults, where the difference goes.' using errcode = '23514';
    end if;
    v_more := app.signed_sum(v.txn_type, v.amount - c.amount);
    perform app.post_entry(v.company_id, jsonb_strip_nulls(jsonb_build_object('date', v.date, 'description', 'Difference of a matched bank line',
        'reference', v.reference, 'source_type', 'bank_txn', 'source_id', v.id, 'source_step', 'difference', 'currency', b.currency,
        'exchange_rate', case when b.currency <> b.base_currency then app.known_rate(v.company_id, b.currency, v.date) end)),
      jsonb_build_array(jsonb_build_object('account_id', b.account_id, case when v_more > 0 then 'debit' else 'credit' end, abs(v_more)),
        jsonb_build_object('account_id', v_rounding, case when v_more > 0 then 'credit' else 'debit' end, abs(v_more))));
  end if;
  update public.ledgra_bank_transactions set status = 'excluded', matched_to = v.id where id = c.id;
  update public.ledgra_bank_transactions set status = 'posted', journal_entry_id = c.journal_entry_id, transfer_id = c.transfer_id
  where id = v.id;
end $$;

select app.offer('public.ledgra_match_bank_lines(uuid,uuid)', 'authenticated');

create or replace function public.ledgra_may_override_lock(p_company_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce((
    select app.setting('fiscora', c.settings, 'accounting_policy', 'period_lock_strength') = 'soft'
      and app.list(app.setting('fiscora', c.settings, 'accounting_policy', 'period_lock_override_roles')::jsonb) ?| array_remove(array[
        case when w.role = 'owner' then 'owner' end,
        case when mine.role = 'ledgra_admin' then 'admin' end,
        lower(trim(own.name))], null)
    from app.my_finance_roles() mine
    join public.ledgra_companies c on c.id = mine.company_id
    join public.workspace_members w on w.workspace_id = c.workspace_id and w.user_id = auth.uid()
    left join public.ledgra_members m on m.company_id = c.id and m.user_id = auth.uid()
    left join public.ledgra_roles own on own.id = m.role_id
    where c.id = p_company_id
  ), false)
$$;

select app.offer('public.ledgra_may_override_lock(uuid)', 'authenticated');

create or replace function app.posting_limit(p_company_id uuid) returns numeric language sql stable security definer set search_path = '' as $$
  select app.setting('fiscora', settings, 'accounting_policy', 'approval_required_over')::numeric
  from public.ledgra_companies
  where id = p_company_id and app.setting('fiscora', settings, 'accounting_policy', 'approval_enabled')::boolean and auth.uid() is not null
    and not p_company_id = any (app.my_finance_companies('accounting.approve'))
$$;

create or replace function app.price_lines(p_company_id uuid, p_lines jsonb, p_digits int) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v record;
  v_rounding constant text := (select app.setting('fiscora', settings, 'preferences', 'rounding') from public.ledgra_companies where id = p_company_id);
begin
  with given as (
    select n, line, nullif(line ->> 'quantity', '')::numeric as quantity, coalesce(nullif(line ->> 'unit_price', '')::numeric, 0) as unit_price,
      coalesce(nullif(line ->> 'discount_percent', '')::numeric, 0) as percent,
      coalesce(nullif(line ->> 'discount_amount', '')::numeric, 0) as discount,
      coalesce(nullif(line ->> 'tax_amount', '')::numeric, 0) as tax,
      (select rate from public.ledgra_tax_rates where id = nullif(line ->> 'tax_rate_id', '')::uuid and company_id = p_company_id) as rate
    from jsonb_array_elements(p_lines) with ordinality l (line, n)
  ), priced as (
    select *, app.round_by(quantity * unit_price, p_digits, v_rounding) as gross from given
  ), reduced as (
    select *, case when percent > 0 then app.round_by(gross * percent / 100, p_digits, v_rounding) else round(discount, p_digits) end as off from priced
  )
  select min(format('%s Line %s: %s', lpad(n::text, 6, '0'), n, case
      when coalesce(trim(line ->> 'description'), '') = '' then 'description required'
      when quantity is null or quantity <= 0 then 'quantity must be > 0'
      when unit_price < 0 then 'price must be ≥ 0'
      when percent not between 0 and 100 then 'discount % must be 0–100'
      when off < 0 then 'discount amount must be ≥ 0'
      when off > gross then 'the discount is more than the price'
      when tax < 0 then 'tax must be ≥ 0' end)) filter (where coalesce(trim(line ->> 'description'), '') = ''
        or quantity is null or quantity <= 0 or unit_price < 0 or percent not between 0 and 100 or off < 0 or off > gross or tax < 0) as fault,
    jsonb_agg(line || jsonb_build_object('position', n - 1, 'quantity', quantity, 'unit_price', unit_price,
      'discount_percent', percent, 'discount_amount', off, 'amount', gross - off,
      'tax_amount', coalesce(app.round_by((gross - off) * rate / 100, p_digits, v_rounding), round(tax, p_digits))) order by n) as lines
  into v from reduced;
  if v.fault is not null then raise exception '%', substr(v.fault, 8) using errcode = '23514'; end if;
  return coalesce(v.lines, '[]');
end $$;

create or replace function app.follow_accounting_policy() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_settings constant jsonb := (select settings from public.ledgra_companies where id = new.company_id);
  v_limit constant numeric := app.setting('fiscora', v_settings, 'accounting_policy', 'approval_required_over');
begin
  if app.setting('fiscora', v_settings, 'accounting_policy', 'approval_enabled')::boolean and new.source_type = 'manual' and auth.uid() is not null
    and not new.company_id = any (app.my_finance_companies('accounting.approve'))
    and (select sum(base_debit) from public.ledgra_journal_lines where journal_entry_id = new.id) > v_limit
  then
    raise exception 'Entries over % are posted by someone who may approve them. Save this one as a draft.',
      to_char(v_limit, 'FM999,999,999,990.00') using errcode = '42501';
  end if;
  if app.setting('fiscora', v_settings, 'accounting_policy', 'opening_balances_locked')::boolean and exists (
    select from public.ledgra_journal_lines
    where journal_entry_id = new.id and account_id = app.default_account(new.company_id, 'opening_balance_equity'))
  then
    raise exception 'The opening balances are locked by the accounting policy.' using errcode = 'PT409';
  end if;
  return new;
end $$;

create or replace function app.tell_finance(p_company_id uuid, p_event text, p_data jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_companies;
  v_own jsonb;
  v_is_shown boolean;
begin
  select * into v from public.ledgra_companies where id = p_company_id;
  -- What a company begins with is no news.
  if v.id is null or v.created_at = now() then return; end if;
  perform app.tell_webhooks('fiscora', v.workspace_id, p_event, p_data || jsonb_build_object('company_id', v.id),
    jsonb_build_object('company_id', v.id));
  select jsonb_build_object(key, value) into v_own from public.ledgra_admin_settings where company_id = v.id and key = 'notifications';

  -- What people can be told of is shown to them until someone says otherwise.
  if app.setting_defaults() #> '{fiscora,notifications,events}' ? p_event and p_data ? 'text' then
    v_is_shown := app.setting('fiscora', v_own, 'notifications', 'channels', 'in_app', 'enabled')::boolean
      and app.setting('fiscora', v_own, 'notifications', 'events', p_event, 'in_app')::boolean;
    if v_is_shown or app.setting('fiscora', v_own, 'notifications', 'digest', 'enabled')::boolean then
      insert into public.ledgra_notices (company_id, area, event, text, is_shown)
      values (v.id, app.area_of_event(p_event), p_event, p_data ->> 'text', v_is_shown);
    end if;
  end if;
  if v_own #> '{notifications,events}' ? p_event
    or app.list(v.settings #> '{automation,rules}') @> jsonb_build_array(jsonb_build_object('event', p_event, 'enabled', true))
  then
    perform public.schedule_work('fiscora-notice',
      jsonb_build_object('company_id', v.id, 'event', p_event, 'text', p_data ->> 'text', 'id', p_data ->> 'id', 'at', clock_timestamp()),
      now(), gen_random_uuid()::text);
  end if;
end $$;

create or replace function public.ledgra_watch_books(p_company_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  c public.ledgra_companies;
  w app.watched_books;
  r record;
  v_today date;
  v_value numeric;
  v_is_on boolean;
begin
  select * into c from public.ledgra_companies where id = p_company_id;
  if c.id is null then return; end if;
  v_today := now() at time zone coalesce((select name from pg_catalog.pg_timezone_names where name = c.settings #>> '{locale,timezone}'), 'UTC');
  insert into app.watched_books (company_id, through) values (c.id, v_today - 1) on conflict do nothing;
  select * into w from app.watched_books where company_id = c.id for update;
  if w.through >= v_today then return; end if;

  for r in
    select 'invoice.overdue' as event, i.id, format('Invoice %s for %s is overdue: %s.', i.invoice_number, p.name, app.money_text(c.id, i.amount_due, i.currency)) as text
    from public.ledgra_invoices i left join public.ledgra_contacts p on p.id = i.contact_id
    where i.company_id = c.id and i.amount_due > 0 and i.status in ('sent', 'viewed', 'partial') and i.due_date >= w.through and i.due_date < v_today
    union all
    select case when b.due_date < v_today then 'bill.overdue' else 'bill.due' end, b.id,
      format('Bill %s of %s %s %s: %s.', b.bill_number, p.name, case when b.due_date < v_today then 'was due on' else 'is due on' end, b.due_date,
        app.money_text(c.id, b.amount_due, b.currency))
    from public.ledgra_bills b left join public.ledgra_contacts p on p.id = b.contact_id
    where b.company_id = c.id and b.amount_due > 0 and b.status in ('awaiting_payment', 'partial')
      and (b.due_date >= w.through and b.due_date < v_today or b.due_date > w.through + 3 and b.due_date <= v_today + 3)
    union all
    select 'tax.filing_due', null, format('The tax return from %s to %s can be filed.', (start - pause)::date, start - 1)
    from (select date_trunc(unit, v_today)::date as start, case unit when 'quarter' then interval '3 months' else ('1 ' || unit)::interval end as pause
      from (select case app.setting('fiscora', c.settings, 'tax', 'filing_frequency') when 'monthly' then 'month' when 'yearly' then 'year' else 'quarter' end as unit) u) s
    where start > w.through and (jsonb_array_length(app.list(c.settings #> '{tax,registrations}')) > 0
      or exists (select from public.ledgra_tax_jurisdictions where company_id = c.id))
  loop
    perform app.tell_finance(c.id, r.event, jsonb_strip_nulls(jsonb_build_object('id', r.id, 'text', r.text)));
  end loop;

  -- An alert is told when its limit is passed, and again only after all was well in between.
  for r in select * from jsonb_to_recordset(app.list(c.settings #> '{automation,alerts}')) a (id text, about text, "limit" numeric, email text) loop
    if r.about = 'overdue' then
      select coalesce(sum(due), 0) into v_value from app.reported_documents(c.id, 'invoice') where due > 0 and due_date < v_today;
    else
      select coalesce(sum(s.debit - s.credit), 0) into v_value from app.ledger_sums(c.id, null, v_today) s
      join public.ledgra_accounts a on a.id = s.account_id and a.account_type = 'asset' and a.sub_type in ('bank', 'cash');
    end if;
    v_is_on := case r.about when 'overdue' then v_value > r."limit" else v_value < r."limit" end;
    if v_is_on and r.id <> all (w.alarms) and app.reads_reports(c.id, r.email) then
      perform public.schedule_work('fiscora-notice', jsonb_build_object('company_id', c.id, 'event', 'alert', 'channel', 'email', 'to', trim(r.email),
        'text', format(case r.about when 'overdue' then 'Overdue invoices come to %s, above %s.' else 'There is %s at the bank, below %s.' end,
          app.money_text(c.id, v_value, c.base_currency), app.money_text(c.id, r."limit", c.base_currency))), now(), gen_random_uuid()::text);
    end if;
    w.alarms := array_remove(w.alarms, r.id) || case when v_is_on then array[r.id] else '{}' end;
  end loop;

  for r in
    select s.*, start, (start - pause)::date as since
    from jsonb_to_recordset(app.list(c.settings #> '{automation,schedules}')) s (id text, what text, frequency text, email text)
    cross join lateral (select case s.frequency when 'weekly' then 'week' when 'quarterly' then 'quarter' else 'month' end as unit) u
    cross join lateral (select date_trunc(unit, v_today)::date as start,
      case unit when 'quarter' then interval '3 months' else ('1 ' || unit)::interval end as pause) p
    where start > w.through
  loop
    continue when not app.reads_reports(c.id, r.email);
    perform public.schedule_work('fiscora-statement', jsonb_build_object('company_id', c.id, 'what', r.what, 'to', trim(r.email),
      'from', r.since, 'until', r.start - 1), now(), gen_random_uuid()::text);
  end loop;

  delete from public.ledgra_notices where company_id = c.id and created_at < now() - interval '90 days';
  update app.watched_books set through = v_today, alarms = w.alarms where company_id = c.id;
end $$;

select app.offer('public.ledgra_watch_books(uuid)', 'service_role');

create or replace function app.run_recurring_journal(p_id uuid, p_generated_count int) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_recurring_journals;
  v_debits numeric;
  v_credits numeric;
  v_entry uuid;
  v_next date;
  v_is_over boolean;
begin
  perform app.lock_books(company_id) from public.ledgra_recurring_journals where id = p_id;
  select * into v from public.ledgra_recurring_journals where id = p_id for update;
  if v.id is null then raise exception 'Schedule not found' using errcode = 'PT404'; end if;
  if v.generated_count <> p_generated_count then return; end if;
  if jsonb_array_length(v.lines) < 2 then raise exception 'Schedule has no lines' using errcode = '23514'; end if;

  select sum(coalesce(nullif(line ->> 'debit', '')::numeric, 0)), sum(coalesce(nullif(line ->> 'credit', '')::numeric, 0))
  into v_debits, v_credits from jsonb_array_elements(v.lines) line;
  if abs(v_debits - v_credits) > 0.001 then
    raise exception 'Template is unbalanced: debits ($%) must equal credits ($%)', to_char(v_debits, 'FM999999999999990.00'),
      to_char(v_credits, 'FM999999999999990.00') using errcode = '23514';
  end if;

  v_entry := app.post_entry(v.company_id, jsonb_build_object(
    'date', v.next_run_date, 'description', coalesce(nullif(trim(v.description), ''), v.name),
    'source_type', 'recurring', 'source_id', v.id, 'source_step', v.generated_count + 1,
    'created_by', coalesce(auth.uid(), v.created_by)
  ), (
    select jsonb_agg((
      select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(line)
      where value not in ('null', '""') and key = any ('{account_id,debit,credit,description,contact_id,project_id,class_id,cost_center_id,location_id}')
    ) order by n) from jsonb_array_elements(v.lines) with ordinality l (line, n)
  -- Small ones need no hand, where the accounting policy says so.
  ), v.auto_post or v_debits <= (
    select app.setting('fiscora', settings, 'accounting_policy', 'auto_post_threshold')::numeric from public.ledgra_companies where id = v.company_id));

  v_next := app.next_run_date(v.next_run_date, v.frequency, v.interval_count, v.anchor_day);
  v_is_over := coalesce(v_next > v.end_date, false) or coalesce(v.generated_count + 1 >= v.end_after_count, false);
  update public.ledgra_recurring_journals set
    generated_count = generated_count + 1, last_run_at = now(), last_journal_id = v_entry, last_error = null,
    is_active = is_active and not v_is_over, next_run_date = case when v_is_over then next_run_date else v_next end
  where id = p_id;
end $$;

create or replace function app.run_recurring_document(p_id uuid) returns boolean language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_recurring_schedules;
  c public.ledgra_contacts;
  v_document uuid;
  v_next date;
  v_is_over boolean;
  v_error text;
begin
  perform app.lock_books(company_id) from public.ledgra_recurring_schedules where id = p_id;
  select * into v from public.ledgra_recurring_schedules
  where id = p_id and status = 'active' and next_date <= (now() at time zone 'utc')::date for update;
  if v.id is null then return false; end if;
  select * into c from public.ledgra_contacts where id = v.contact_id;
  v_document := app.save_document(v.company_id, v.source_type, jsonb_strip_nulls(jsonb_build_object(
      'contact_id', v.contact_id, 'issue_date', v.next_date, 'due_date', v.next_date + coalesce(c.payment_terms, case v.source_type
        when 'invoice' then (select app.setting('fiscora', settings, 'invoicing', 'payment_terms_days')::int from public.ledgra_companies where id = v.company_id)
        else 30 end),
      'currency', coalesce(v.template_data ->> 'currency', c.currency), 'notes', v.notes, 'terms', v.template_data -> 'terms',
      'created_by', v.created_by)),
    coalesce(v.template_data -> 'lines', '[]'));
  if v.auto_send then
    begin
      perform app.move_document(v.source_type, v_document, case v.source_type when 'bill' then 'awaiting_payment' else 'sent' end);
      set constraints all immediate;
      if v.source_type = 'invoice' and c.email is not null then
        perform public.schedule_work('fiscora-mail-invoice', jsonb_build_object('invoice_id', v_document), now(), v_document::text);
      end if;
    exception when check_violation or foreign_key_violation or sqlstate 'PT409' then
      v_error := 'The last one is a draft: ' || sqlerrm;
    end;
  end if;
  v_next := app.next_run_date(v.next_date, v.frequency, v.interval_count, v.anchor_day);
  v_is_over := coalesce(v_next > v.end_date, false) or coalesce(v.made_count + 1 >= v.end_after_count, false);
  update public.ledgra_recurring_schedules set made_count = made_count + 1, last_error = v_error,
    next_date = case when v_is_over then next_date else v_next end, status = case when v_is_over then 'ended' else 'active' end
  where id = p_id;
  return true;
end $$;

create or replace function public.ledgra_bill_time(p_project_id uuid, p_entry_ids uuid[], p_by text default 'task', p_date date default null)
returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_project public.ledgra_projects;
  v_contact public.ledgra_contacts;
  v_date constant date := coalesce(p_date, (now() at time zone 'utc')::date);
  v_count int;
  v_settings jsonb;
  v_tax uuid;
  v_is_alone boolean;
  v_lines jsonb;
  v_invoice uuid;
begin
  select * into v_project from public.ledgra_projects where id = p_project_id;
  perform app.require_finance(v_project.company_id, 'sales.edit');
  if v_project.contact_id is null then
    raise exception 'Choose the project''s customer first.' using errcode = 'PT409', detail = 'contact_id';
  end if;
  perform app.lock_books(v_project.company_id);
  v_is_alone := v_project.company_id = any (app.companies_of_one());
  select * into v_contact from public.ledgra_contacts where id = v_project.contact_id;
  -- Terms and tax are those with which an invoice begins that is typed by hand.
  select settings into v_settings from public.ledgra_companies where id = v_project.company_id;
  select id into v_tax from public.ledgra_tax_rates
  where company_id = v_project.company_id and is_active and direction <> 'purchases'
    and (is_default or rate > 0 and rate = app.setting('fiscora', v_settings, 'invoicing', 'default_tax_rate')::numeric)
  order by rate > 0 and rate = app.setting('fiscora', v_settings, 'invoicing', 'default_tax_rate')::numeric desc, is_default desc limit 1;
  select count(*) into v_count from (
    select from public.ledgra_time_entries
    where id = any (p_entry_ids) and project_id = p_project_id and is_billable and invoice_id is null and timer_started_at is null
      and (approval_status = 'approved' or v_is_alone)
    for update) found;
  if v_count = 0 or v_count <> cardinality(p_entry_ids) then
    raise exception 'Some of these hours were billed or changed meanwhile. Look through them again.' using errcode = 'PT409';
  end if;
  select jsonb_agg(jsonb_build_object('description', v_project.name || coalesce(': ' || label, ''), 'quantity', hours, 'unit_price', rate,
    'project_id', p_project_id, 'tax_rate_id', v_tax) order by label, rate)
  into v_lines from (
    select case p_by when 'person' then app.person_label(e.user_id) else t.name end as label, e.rate, sum(e.hours) as hours
    from public.ledgra_time_entries e left join public.ledgra_project_tasks t on t.id = e.task_id
    where e.id = any (p_entry_ids) group by 1, 2) lines;
  v_invoice := app.save_document(v_project.company_id, 'invoice', jsonb_build_object('contact_id', v_project.contact_id,
    'issue_date', v_date, 'due_date', v_date + coalesce(v_contact.payment_terms, app.setting('fiscora', v_settings, 'invoicing', 'payment_terms_days')::int)), v_lines);
  -- Each knows its line, so that it can be billed again when someone takes that off the draft.
  update public.ledgra_time_entries e set invoice_id = v_invoice, invoice_line_id = l.id
  from (
    select e.id, dense_rank() over (order by case p_by when 'person' then app.person_label(e.user_id) else t.name end, e.rate) - 1 as position
    from public.ledgra_time_entries e left join public.ledgra_project_tasks t on t.id = e.task_id where e.id = any (p_entry_ids)
  ) x join public.ledgra_invoice_lines l on l.invoice_id = v_invoice and l.position = x.position
  where e.id = x.id;
  return app.document_row('invoice', v_invoice);
end $$;

select app.offer('public.ledgra_bill_time(uuid,uuid[],text,date)', 'authenticated');

create or replace function app.keep_latest_snapshots() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_wanted constant jsonb := (
    select coalesce(settings -> 'snapshots' -> 'maxRetention', settings -> 'snapshots' -> 'retention')
    from public.sharewick_settings where company_id = new.company_id);
  v_most constant int := case jsonb_typeof(v_wanted)
    when 'number' then least(greatest(round(v_wanted::numeric), 1), 1000)
    else (app.setting_defaults() #>> '{sharewick,snapshots,maxRetention}')::int end;
begin
  delete from public.sharewick_snapshots where id in (
    select id from public.sharewick_snapshots
    where company_id = new.company_id and trigger_type <> 'manual'
    order by created_at desc, (id = new.id) desc, id offset v_most);
  return null;
end $$;

create or replace function public.sharewick_warn_of_expiry() returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_notice uuid;
begin
  for v in
    with latest as (
      select distinct on (company_id) * from public.sharewick_valuations
      where status = 'active' and valuation_date <= current_date
      order by company_id, is_active desc, valuation_date desc, created_at desc
    )
    select c.id as company_id, c.name, c.workspace_id, l.id, l.expiry_date, l.expiry_date - current_date as days_left,
      warning.days, app.setting('sharewick', s.settings, 'valuation_expiry', 'email_admins') = 'true' as by_mail
    from latest l
    join public.sharewick_companies c on c.id = l.company_id
    left join public.sharewick_settings s on s.company_id = l.company_id
    cross join lateral (
      -- What is no number is left out: one company's settings must not end everyone's warnings.
      select min(mark) as days from (
        select case jsonb_typeof(day) when 'number' then day::text::numeric end as mark
        from jsonb_array_elements(case jsonb_typeof(s.settings -> 'valuation_expiry' -> 'windows')
          when 'array' then s.settings -> 'valuation_expiry' -> 'windows'
          else app.setting_defaults() #> '{sharewick,valuation_expiry,windows}' end) day
      ) marks
      where mark >= l.expiry_date - current_date
    ) warning
    where l.expiry_date > current_date and warning.days is not null
      and app.setting('sharewick', s.settings, 'valuation_expiry', 'enabled') <> 'false'
      and not exists (
        select from public.sharewick_notifications n
        where n.related_entity_id = l.id and n.metadata -> 'days' = to_jsonb(warning.days))
  loop
    insert into public.sharewick_notifications
      (company_id, type, title, message, severity, related_entity_type, related_entity_id, metadata, action_url)
    values (
      v.company_id, 'valuation_expiry',
      'Valuation runs out in ' || v.days_left || case v.days_left when 1 then ' day' else ' days' end,
      'It holds until ' || to_char(v.expiry_date, 'FMMonth FMDD, YYYY') || '. Options granted later need a new one.',
      case when v.days_left <= 30 then 'warning' else 'info' end,
      'valuation', v.id, jsonb_build_object('days', v.days), '#view=compliance/overview'
    ) returning id into v_notice;
    if v.by_mail then
      perform public.schedule_work('notice-mail',
        jsonb_build_object('noticeId', v_notice, 'userId', m.user_id), now(), v_notice || ' ' || m.user_id)
      from public.workspace_members m where m.workspace_id = v.workspace_id and m.role in ('owner', 'admin');
    end if;
  end loop;
  if exists (select from public.sharewick_valuations where expiry_date > current_date) then
    perform public.schedule_work('valuation-expiry', '{}', current_date + interval '1 day', (current_date + 1)::text);
  end if;
end $$;

select app.offer('public.sharewick_warn_of_expiry()', 'service_role');

create or replace function app.guard_document_file() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_path constant text := app.stored_path(new.file_url);
begin
  if tg_op = 'UPDATE' and new.file_url is not distinct from old.file_url then return new; end if;
  -- A document opens no file of another workspace, whoever names it. The backend names files that it has just stored.
  if auth.uid() is not null and not public.may_use_files(array[v_path]) and exists (
    select from public.sharewick_companies where id = new.company_id and workspace_id::text = split_part(v_path, '/', 1))
  then
    raise exception 'This file belongs to a company whose records are closed to you.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.setting_defaults() returns jsonb
language sql immutable set search_path = '' as $$
  select '{
  "fiscora": {
    "onboarding": {
      "version": 1,
      "answers": {
        "businessKind": "services",
        "tracksInventory": false,
        "runsPayroll": false,
        "usesProjects": false,
        "multiCurrency": false,
        "sendsEstimates": false,
        "usesPurchaseOrders": false,
        "teamSize": "solo",
        "wantsPortal": false
      }
    },
    "locale": {
      "language": "system",
      "date_format": "MM/dd/yyyy",
      "time_format": "h:mm a",
      "number_format": "1,234.56",
      "negative_style": "minus",
      "currency_position": "prefix",
      "timezone": "UTC",
      "first_day_of_week": 1,
      "working_days": [
        1,
        2,
        3,
        4,
        5
      ],
      "rtl_preview": false
    },
    "preferences": {
      "rounding": "half_up"
    },
    "invoicing": {
      "payment_terms_days": 14,
      "default_tax_rate": 0,
      "late_fee_enabled": false,
      "late_fee_basis": "percent",
      "late_fee_value": 1.5,
      "late_fee_grace_days": 3
    },
    "accounting_policy": {
      "basis": "accrual",
      "period_lock_strength": "soft",
      "period_lock_override_roles": [
        "owner",
        "admin"
      ],
      "retained_earnings_account": "3900",
      "rounding_account": "8900",
      "suspense_account": "1090",
      "auto_post_threshold": 0,
      "approval_required_over": 5000,
      "approval_enabled": false,
      "opening_balances_locked": false,
      "dimensions": [
        {
          "id": "class",
          "key": "class",
          "label": "Class",
          "required_on": [],
          "enabled": false
        },
        {
          "id": "location",
          "key": "location",
          "label": "Location",
          "required_on": [],
          "enabled": false
        },
        {
          "id": "project",
          "key": "project",
          "label": "Project",
          "required_on": [],
          "enabled": false
        }
      ]
    },
    "default_accounts": {},
    "banking": {
      "default_clearing_account": "1090",
      "default_fee_account": "6800",
      "default_interest_income_account": "7100",
      "default_interest_expense_account": "8100",
      "default_rounding_account": "8900",
      "statement_format": "auto",
      "csv_date_column": "Date",
      "csv_amount_column": "Amount",
      "csv_description_column": "Description",
      "csv_invert_amount": false,
      "ofx_strict_mode": false,
      "reconciliation_tolerance_amount": 0.05,
      "reconciliation_tolerance_days": 2,
      "match_confidence_threshold": 80,
      "auto_match_enabled": true,
      "rules": []
    },
    "fx": {
      "enabled_currencies": [
        "USD",
        "EUR",
        "GBP"
      ],
      "fx_provider": "ecb",
      "refresh_cadence": "daily",
      "rounding": "half_up",
      "rounding_precision": 2,
      "realized_gain_account": "7300",
      "realized_loss_account": "8300",
      "unrealized_gain_account": "7310",
      "unrealized_loss_account": "8310",
      "revaluation_enabled": false,
      "revaluation_cadence": "monthly",
      "revaluation_day": 1,
      "manual_rates": {}
    },
    "tax": {
      "registrations": [],
      "reverse_charge": false,
      "withholding_enabled": false,
      "withholding_rate": 0,
      "place_of_supply": "destination",
      "filing_frequency": "quarterly",
      "prices_include_tax": false
    },
    "einvoicing": {
      "regime": "",
      "vatNumber": "",
      "sellerName": ""
    },
    "automation": {
      "rules": [],
      "alerts": [],
      "schedules": []
    },
    "integrations": {
      "bank_feeds": [
        {
          "id": "plaid",
          "name": "Plaid",
          "status": "disconnected"
        },
        {
          "id": "yodlee",
          "name": "Yodlee",
          "status": "disconnected"
        },
        {
          "id": "truelayer",
          "name": "TrueLayer",
          "status": "disconnected"
        }
      ],
      "gateways": [
        {
          "id": "stripe",
          "name": "Stripe",
          "enabled": false,
          "default_for": []
        },
        {
          "id": "paddle",
          "name": "Paddle",
          "enabled": false,
          "default_for": []
        },
        {
          "id": "paypal",
          "name": "PayPal",
          "enabled": false,
          "default_for": []
        }
      ],
      "cross_apps": [
        {
          "id": "daymark",
          "label": "Daymark - book payment reminders",
          "enabled": true
        },
        {
          "id": "postara",
          "label": "Postara - send branded emails",
          "enabled": true
        },
        {
          "id": "inkseal",
          "label": "Inkseal - sign quotes and contracts",
          "enabled": false
        },
        {
          "id": "pactora",
          "label": "Pactora - attach engagement letters",
          "enabled": false
        },
        {
          "id": "crewden",
          "label": "Crewden - sync employees and payroll",
          "enabled": false
        }
      ],
      "storage_backend": "s3"
    },
    "ai": {
      "enabled": true,
      "default_model": "google/gemini-2.5-flash",
      "surfaces": {
        "categorisation": true,
        "receipt_ocr": true,
        "anomaly_detection": true,
        "narrative_reports": false,
        "search": true,
        "forecasting": false,
        "suggested_journals": false
      },
      "auto_apply_threshold": 0.85,
      "data_sharing": "anonymised",
      "retention_days": 30,
      "per_user_optout": true,
      "custom_instructions": ""
    },
    "data": {
      "backup": {
        "enabled": false,
        "frequency": "weekly",
        "hour": 2,
        "destination": "s3",
        "encrypt": true,
        "retain_count": 8
      },
      "retention": {
        "enabled": false,
        "documents_years": 7,
        "journals_years": 10,
        "audit_log_days": 365,
        "attachments_years": 7,
        "auto_purge": false
      },
      "gdpr": {
        "data_region": "auto",
        "allow_data_export_self_serve": true,
        "allow_deletion_self_serve": false
      }
    },
    "notifications": {
      "channels": {
        "in_app": {
          "enabled": true,
          "target": ""
        },
        "email": {
          "enabled": true,
          "target": ""
        },
        "browser_push": {
          "enabled": false,
          "target": ""
        },
        "mobile_push": {
          "enabled": false,
          "target": ""
        },
        "slack": {
          "enabled": false,
          "target": ""
        },
        "teams": {
          "enabled": false,
          "target": ""
        }
      },
      "events": {
        "invoice.paid": {
          "in_app": true,
          "email": false
        },
        "invoice.overdue": {
          "in_app": true,
          "email": true
        },
        "bill.due": {
          "in_app": true,
          "email": false
        },
        "bill.approved": {
          "in_app": true,
          "email": false
        },
        "low_stock": {
          "in_app": true,
          "email": false
        },
        "reconciliation.drift": {
          "in_app": true,
          "email": false
        },
        "approval.requested": {
          "in_app": true,
          "email": true
        },
        "payroll.run": {
          "in_app": true,
          "email": false
        },
        "period.closing": {
          "in_app": true,
          "email": false
        },
        "report.ready": {
          "in_app": true,
          "email": false
        },
        "tax.filing_due": {
          "in_app": true,
          "email": false
        }
      },
      "quiet_hours": {
        "enabled": false,
        "start": "21:00",
        "end": "07:00"
      },
      "digest": {
        "enabled": false,
        "frequency": "weekly",
        "day_of_week": 1,
        "hour": 8
      },
      "escalations": []
    }
  },
  "sharewick": {
    "snapshots": {
      "autoOnRoundClose": true,
      "autoOnGrantExercise": false,
      "maxRetention": 100,
      "labelFormat": "{event}, {date}"
    },
    "valuation_expiry": {
      "enabled": true,
      "email_admins": false,
      "windows": [
        90,
        30
      ]
    }
  }
}'::jsonb
$$;
set check_function_bodies = on;
-- End of the functions.
