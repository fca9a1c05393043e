-- What the settings of a company promise, and the day on which balances in other currencies are worked out.

-- ---------------------------------------------------------------- open balances on a day

-- A month is closed in the next one, when some of it is paid already: what was open on its last day counts.
create or replace function app.foreign_balances(p_company_id uuid, p_from date, p_to date)
returns table (kind text, account_id uuid, contact_id uuid, currency text, amount numeric, booked numeric)
language sql stable security definer set search_path = '' as $$
  with company as (select id, base_currency from public.ledgra_companies where id = p_company_id),
  documents as (
    select 'invoice' as kind, 1 as sign, i.contact_id, i.currency, i.exchange_rate, to_jsonb(i) as document, i.amount_due
      + (select coalesce(sum(p.amount), 0) from public.ledgra_invoice_payments p where p.invoice_id = i.id and p.payment_date > p_to)
      + (select coalesce(sum(u.amount), 0) from public.ledgra_credit_uses u where u.invoice_id = i.id and u.date > p_to) as open
    from company c join public.ledgra_invoices i on i.company_id = c.id
    where i.currency <> c.base_currency and i.issue_date between p_from and p_to and i.status not in ('draft', 'cancelled', 'void')
    union all
    select 'bill', -1, b.contact_id, b.currency, b.exchange_rate, to_jsonb(b), b.amount_due
      + (select coalesce(sum(p.amount), 0) from public.ledgra_bill_payments p where p.bill_id = b.id and p.payment_date > p_to)
      + (select coalesce(sum(u.amount), 0) from public.ledgra_credit_uses u where u.bill_id = b.id and u.date > p_to)
    from company c join public.ledgra_bills b on b.company_id = c.id
    where b.currency <> c.base_currency and b.issue_date between p_from and p_to and b.status not in ('draft', 'void')
  )
  select d.kind || 's', coalesce(app.control_account(d.kind, d.document),
      app.posting_account(p_company_id, case d.kind when 'invoice' then 'receivables' else 'payables' end)),
    d.contact_id, d.currency, d.sign * d.open, d.sign * d.open / coalesce(d.exchange_rate, 1)
  from documents d where d.open > 0
  union all
  select 'bank', a.account_id, null, a.currency, sum(l.debit - l.credit), sum(l.base_debit - l.base_credit)
  from company c
  join (select distinct company_id, b.account_id, b.currency from public.ledgra_bank_accounts b) a on a.company_id = c.id
  join public.ledgra_journal_lines l on l.account_id = a.account_id
  join public.ledgra_journal_entries e on e.id = l.journal_entry_id and e.is_posted and e.date <= p_to and e.currency = a.currency
  where a.currency <> c.base_currency
  group by a.account_id, a.currency
$$;

-- ---------------------------------------------------------------- dimensions

do $$
declare v_table text;
begin
  foreach v_table in array array['ledgra_invoices', 'ledgra_bills'] loop
    execute format('alter table public.%I add column class_id uuid, add column cost_center_id uuid,
      add column location_id uuid, add column project_id uuid', v_table);
    perform app.link_finance(('public.' || v_table)::regclass, '{"class_id": "ledgra_classes",
      "cost_center_id": "ledgra_cost_centers", "location_id": "ledgra_locations", "project_id": "ledgra_projects"}');
  end loop;
end $$;

-- What a document is tagged with counts for what it earns or costs, unless a line says otherwise; a credit
-- note follows its invoice. People tag what the accounting policy asks for. What posts by itself can't be asked.
create function app.follow_dimensions() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_tags jsonb;
  v_missing record;
begin
  case new.source_type
    when 'manual' then null;
    when 'invoice' then select to_jsonb(i) into v_tags from public.ledgra_invoices i where id = new.source_id;
    when 'bill' then select to_jsonb(b) into v_tags from public.ledgra_bills b where id = new.source_id;
    else
      select to_jsonb(i) into v_tags from public.ledgra_credit_notes n join public.ledgra_invoices i on i.id = n.invoice_id
      where n.id = new.source_id;
  end case;
  if num_nonnulls(v_tags ->> 'class_id', v_tags ->> 'cost_center_id', v_tags ->> 'location_id', v_tags ->> 'project_id') > 0 then
    update public.ledgra_journal_lines l set
      class_id = coalesce(l.class_id, (v_tags ->> 'class_id')::uuid),
      cost_center_id = coalesce(l.cost_center_id, (v_tags ->> 'cost_center_id')::uuid),
      location_id = coalesce(l.location_id, (v_tags ->> 'location_id')::uuid),
      project_id = coalesce(l.project_id, (v_tags ->> 'project_id')::uuid)
    from public.ledgra_accounts a
    where l.journal_entry_id = new.id and a.id = l.account_id and a.account_type in ('revenue', 'expense');
  end if;
  if auth.uid() is null or new.source_type = 'credit_note' then return new; end if;

  select l.position, d.label into v_missing
  from public.ledgra_companies c
  cross join jsonb_to_recordset(app.list(c.settings #> '{accounting_policy,dimensions}'))
    d (key text, label text, enabled boolean, required_on jsonb)
  join public.ledgra_journal_lines l on l.journal_entry_id = new.id
  join public.ledgra_accounts a on a.id = l.account_id and a.account_type in ('revenue', 'expense')
  where c.id = new.company_id and d.enabled and d.required_on ? case new.source_type when 'manual' then 'journal' else new.source_type end
    and to_jsonb(l) -> (d.key || '_id') = 'null'
    -- Not of the cent that a conversion leaves over.
    and l.debit + l.credit > 0
  order by l.position limit 1;
  if v_missing.label is not null then
    raise exception '%', case new.source_type
      when 'manual' then format('Line %s: choose a %s.', v_missing.position, v_missing.label)
      else format('Choose a %s for this %s.', v_missing.label, new.source_type) end using errcode = '23514';
  end if;
  return new;
end $$;
-- Named to come before the guard that sums the lines.
create trigger follow_dimensions before update on public.ledgra_journal_entries for each row
  when (new.is_posted and not old.is_posted and new.source_type in ('manual', 'invoice', 'bill', 'credit_note'))
  execute function app.follow_dimensions();

-- ---------------------------------------------------------------- reminders

-- A reminder for the day itself goes out on it: neither before it nor late.
create or replace function public.ledgra_take_reminders(p_company_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := (now() at time zone 'utc')::date;
  v_letters jsonb;
begin
  with reached as (
    select i.*, c.name, c.email, c.customer_language, (
      select max(step) from (
        select unnest(s.reminder_days_overdue) as step union all select -unnest(s.before_due_days)) steps
      where step <= v_today - i.due_date and ((step > 0) = (v_today >= i.due_date) or step = 0 and v_today = i.due_date)) as step
    from public.ledgra_payment_reminder_settings s
    join public.ledgra_invoices i on i.company_id = s.company_id
    join public.ledgra_contacts c on c.id = i.contact_id
    where s.company_id = p_company_id and i.amount_due > 0 and i.status in ('sent', 'viewed', 'partial') and c.email like '%_@_%'
  ), taken as (
    insert into public.ledgra_payment_reminders (company_id, invoice_id, step, sent_to)
    select company_id, id, step, email from reached r
    where step is not null and not exists (select from public.ledgra_payment_reminders p where p.invoice_id = r.id and p.step >= r.step)
    on conflict do nothing returning id, invoice_id, step
  )
  select coalesce(jsonb_agg(jsonb_build_object('contact_id', contact_id, 'email', email, 'name', name, 'invoices', invoices)), '[]')
  into v_letters
  from (
    select r.contact_id, r.email, r.name, jsonb_agg(jsonb_build_object('reminder_id', t.id, 'number', r.invoice_number,
      'due_date', r.due_date, 'currency', r.currency, 'amount_due', r.amount_due) order by r.due_date, r.invoice_number) as invoices
    from taken t join reached r on r.id = t.invoice_id group by 1, 2, 3) letters;
  return v_letters;
end $$;

-- ---------------------------------------------------------------- what happens in the books

-- What the app tells those who see an area of the books.
create table public.ledgra_notices (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.ledgra_companies (id) on delete cascade,
  area text not null,
  event text not null,
  text text not null,
  -- False for what only the digest tells.
  is_shown boolean not null default true,
  created_at timestamptz not null default clock_timestamp()
);
create index on public.ledgra_notices (company_id, created_at desc, id);
select app.lock_table('public.ledgra_notices');
revoke insert, update, delete on public.ledgra_notices from authenticated;
do $$ begin
  execute 'create policy read on public.ledgra_notices for select to authenticated using (is_shown and ('
    || (select string_agg(format('area = %L and company_id = any ((select app.my_finance_companies(%L))::uuid[])', area, area || '.view'), ' or ')
      from unnest(app.finance_areas()) area) || '))';
end $$;
select app.announce('public.ledgra_notices');

-- Which area an event belongs to.
create function app.area_of_event(p_event text) returns text language sql immutable set search_path = '' as $$
  select case split_part(p_event, '.', 1)
    when 'invoice' then 'sales' when 'payment' then 'sales' when 'bill' then 'purchases' when 'approval' then 'purchases'
    when 'low_stock' then 'purchases' when 'reconciliation' then 'banking' when 'payroll' then 'payroll' when 'report' then 'reports'
    else 'accounting' end
$$;

-- Tells a company's webhooks, people and rules of an event. The text is what people read of it:
-- app.tell_finance(company_id, 'invoice.paid', '{"id": "…", "text": "INV-1001 was paid."}').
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
  select value into v_own from public.ledgra_admin_settings where company_id = v.id and key = 'notifications';

  -- What people can be told of is shown to them until someone says otherwise.
  if p_event = any ('{invoice.paid,invoice.overdue,bill.due,bill.approved,low_stock,reconciliation.drift,approval.requested,'
    'payroll.run,period.closing,report.ready,tax.filing_due}') and p_data ? 'text'
  then
    v_is_shown := coalesce((v_own #>> '{channels,in_app,enabled}')::boolean, true)
      and coalesce((v_own #>> array['events', p_event, 'in_app'])::boolean, true);
    if v_is_shown or (v_own #>> '{digest,enabled}')::boolean then
      insert into public.ledgra_notices (company_id, area, event, text, is_shown)
      values (v.id, app.area_of_event(p_event), p_event, p_data ->> 'text', v_is_shown);
    end if;
  end if;
  if v_own -> 'events' ? p_event
    or app.list(v.settings #> '{automation,rules}') @> jsonb_build_array(jsonb_build_object('event', p_event, 'enabled', true))
  then
    perform public.schedule_work('fiscora-notice',
      jsonb_build_object('company_id', v.id, 'event', p_event, 'text', p_data ->> 'text', 'id', p_data ->> 'id', 'at', clock_timestamp()),
      now(), gen_random_uuid()::text);
  end if;
end $$;

-- An amount with its currency, in figures as the company writes them.
create function app.money_text(p_company_id uuid, p_amount numeric, p_currency text) returns text
language sql stable security definer set search_path = '' as $$
  select concat(p_currency, ' ', translate(
    to_char(p_amount, 'FM999,999,999,999,990' || case app.booked_digits(p_currency) when 0 then '' when 3 then '.000' else '.00' end), ',.',
    case settings #>> '{locale,number_format}' when '1.234,56' then '.,' when '1 234,56' then ' ,' when '1''234.56' then '''.' else ',.' end))
  from public.ledgra_companies where id = p_company_id
$$;

create function app.tell_of_document() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_is_invoice constant boolean := tg_table_name = 'ledgra_invoices';
  d constant jsonb := to_jsonb(new);
  v_name constant text := concat(case when v_is_invoice then 'Invoice ' else 'Bill ' end, coalesce(d ->> 'invoice_number', d ->> 'bill_number'),
    case when v_is_invoice then ' for ' else ' of ' end || (select name from public.ledgra_contacts where id = new.contact_id));
  v_event text;
  v_word text;
begin
  for v_event, v_word in select * from (values
    (case when tg_op = 'INSERT' then 'invoice.created' end, 'was written'),
    (case when tg_op = 'UPDATE' and d ->> 'status' <> 'cancelled' and to_jsonb(old) ->> 'status' = 'draft'
      then case when v_is_invoice then 'invoice.sent' else 'bill.received' end end, case when v_is_invoice then 'was sent' else 'came in' end),
    (case when tg_op = 'UPDATE' and d ->> 'status' = 'paid' then case when v_is_invoice then 'invoice.paid' else 'bill.paid' end end, 'was paid')
  ) happened (event, word) where event is not null loop
    perform app.tell_finance(new.company_id, v_event, jsonb_build_object('id', new.id, 'number', coalesce(d ->> 'invoice_number', d ->> 'bill_number'),
      'status', new.status, 'currency', new.currency, 'total', new.total, 'amount_due', d -> 'amount_due',
      'text', format('%s %s: %s.', v_name, v_word, app.money_text(new.company_id, new.total, new.currency))));
  end loop;
  return null;
end $$;
create trigger tell_of_new after insert on public.ledgra_invoices for each row
  when (new.status = 'draft' and new.import_key is null) execute function app.tell_of_document();
create trigger tell_of_status after update on public.ledgra_invoices for each row
  when (new.status <> old.status and (old.status = 'draft' or new.status = 'paid')) execute function app.tell_of_document();
create trigger tell_of_status after update on public.ledgra_bills for each row
  when (new.status <> old.status and (old.status = 'draft' or new.status = 'paid') and new.status <> 'void') execute function app.tell_of_document();

create function app.tell_of_payment() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_finance(new.company_id, 'payment.received', jsonb_build_object('id', new.id, 'invoice_id', i.id, 'amount', new.amount,
    'currency', i.currency, 'text', format('%s came in for invoice %s.', app.money_text(new.company_id, new.amount, i.currency), i.invoice_number)))
  from public.ledgra_invoices i where i.id = new.invoice_id;
  return null;
end $$;
create trigger tell_of_payment after insert on public.ledgra_invoice_payments for each row execute function app.tell_of_payment();

create function app.tell_of_approval() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_what constant text := replace(new.document_type, '_', ' ');
begin
  if new.status = 'pending' then
    perform app.tell_finance(new.company_id, 'approval.requested', jsonb_build_object('id', new.id, 'document_id', new.document_id,
      'text', format('A %s waits for an approval.', v_what)));
  elsif new.document_type = 'bill' then
    perform app.tell_finance(new.company_id, 'bill.approved', jsonb_build_object('id', new.document_id,
      'text', format('Bill %s was approved.', (select bill_number from public.ledgra_bills where id = new.document_id))));
  end if;
  return null;
end $$;
create trigger tell_of_request after insert on public.ledgra_approval_requests for each row
  when (new.status = 'pending') execute function app.tell_of_approval();
create trigger tell_of_approval after update on public.ledgra_approval_requests for each row
  when (new.status = 'approved' and old.status <> 'approved') execute function app.tell_of_approval();

create function app.tell_of_stock() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_finance(new.company_id, 'low_stock', jsonb_build_object('id', new.id,
    'text', format('%s is running low: %s left.', new.name, trim_scale(new.quantity_on_hand))));
  return null;
end $$;
create trigger tell_of_stock after update of quantity_on_hand on public.ledgra_items for each row
  when (new.track_inventory and new.quantity_on_hand <= new.reorder_point and old.quantity_on_hand > new.reorder_point)
  execute function app.tell_of_stock();

-- Whether what an event told of still waits for someone.
create function public.ledgra_still_waits(p_event text, p_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select case p_event
    when 'invoice.overdue' then exists (select from public.ledgra_invoices where id = p_id and amount_due > 0)
    when 'bill.due' then exists (select from public.ledgra_bills where id = p_id and amount_due > 0)
    when 'approval.requested' then exists (select from public.ledgra_approval_requests where id = p_id and status = 'pending')
    else false end
$$;
select app.offer('public.ledgra_still_waits(text, uuid)', 'service_role');

-- ---------------------------------------------------------------- what a day brings

-- Due work reads reports for people whose right it has asked for.
create or replace function app.require_reports(p_company_id uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if auth.role() is distinct from 'service_role'
    and not p_company_id = any (app.my_finance_companies('reports.view') || app.my_finance_companies('accounting.view'))
  then
    raise exception 'Your role in this company doesn''t allow this.' using errcode = '42501';
  end if;
end $$;
create or replace function public.ledgra_sums(p_company_id uuid, p_from date default null, p_to date default null, p_by text[] default '{}')
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (select coalesce(jsonb_agg(s), '[]') from app.ledger_sums(p_company_id, p_from, p_to, p_by) s);
end $$;

-- Up to which day each company's dates were looked at, and which of its alerts are on.
create table app.watched_books (
  company_id uuid primary key references public.ledgra_companies (id) on delete cascade,
  through date not null,
  alarms text[] not null default '{}'
);

-- Looks once a day at what a new day changes: documents that fall due, returns, limits and planned statements.
-- A machine that was off for a while catches up.
create function public.ledgra_watch_books(p_company_id uuid) returns void language plpgsql security definer set search_path = '' as $$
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
  perform public.schedule_work('fiscora-watch', jsonb_build_object('company_id', c.id), app.next_report_run(c.id, 'daily'),
    format('%s %s', c.id, extract(epoch from app.next_report_run(c.id, 'daily'))));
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
      from (select case c.settings #>> '{tax,filing_frequency}' when 'monthly' then 'month' when 'yearly' then 'year' else 'quarter' end as unit) u) s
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

create function app.await_days() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('fiscora-watch', jsonb_build_object('company_id', new.id), app.next_report_run(new.id, 'daily'), new.id::text);
  return null;
end $$;
create trigger await_days after insert on public.ledgra_companies for each row execute function app.await_days();
select public.schedule_work('fiscora-watch', jsonb_build_object('company_id', id), now(), id::text) from public.ledgra_companies;

create function app.tell_of_report() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_finance(new.company_id, 'report.ready', jsonb_build_object('id', new.id, 'text', format('"%s" was mailed to %s.', new.name, trim(new.email))));
  return null;
end $$;
create trigger tell_of_report after update of last_sent_at on public.ledgra_custom_reports for each row
  when (new.last_sent_at is distinct from old.last_sent_at) execute function app.tell_of_report();

-- ---------------------------------------------------------------- rounding

-- An amount of 0 or more, as the company rounds: halves up, halves to the even neighbour, always down or up.
create function app.round_by(p_amount numeric, p_digits int, p_rounding text) returns numeric language sql immutable set search_path = '' as $$
  select case p_rounding
    when 'down' then trunc(p_amount, p_digits)
    when 'up' then ceil(p_amount * 10::numeric ^ p_digits) / 10::numeric ^ p_digits
    when 'half_even' then case
      when p_amount - trunc(p_amount, p_digits) = 0.5 * 10::numeric ^ -p_digits and mod(trunc(p_amount * 10::numeric ^ p_digits), 2) = 0
      then trunc(p_amount, p_digits) else round(p_amount, p_digits) end
    else round(p_amount, p_digits) end
$$;

create or replace function app.price_lines(p_company_id uuid, p_lines jsonb, p_digits int) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v record;
  v_rounding constant text := (select settings #>> '{preferences,rounding}' from public.ledgra_companies where id = p_company_id);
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

-- ---------------------------------------------------------------- schedules that leave drafts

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
    select coalesce((settings #>> '{accounting_policy,auto_post_threshold}')::numeric, 0) from public.ledgra_companies where id = v.company_id));

  v_next := app.next_run_date(v.next_run_date, v.frequency, v.interval_count, v.anchor_day);
  v_is_over := coalesce(v_next > v.end_date, false) or coalesce(v.generated_count + 1 >= v.end_after_count, false);
  update public.ledgra_recurring_journals set
    generated_count = generated_count + 1, last_run_at = now(), last_journal_id = v_entry, last_error = null,
    is_active = is_active and not v_is_over, next_run_date = case when v_is_over then next_run_date else v_next end
  where id = p_id;
end $$;

-- ---------------------------------------------------------------- payments that are taken back

-- What a payment in another currency took off an account was the rounded rest of those before it. Taken back
-- alone, it can leave a cent that no later payment would clear; that is booked as rounding.
create function app.even_out(d jsonb, p_account_id uuid, p_entry_id uuid, p_before numeric, p_after numeric) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_company constant uuid := d ->> 'company_id';
  v_moved numeric;
  v_rest numeric;
begin
  if d ->> 'exchange_rate' is null then return; end if;
  select coalesce(sum(base_credit - base_debit), 0) into v_moved
  from public.ledgra_journal_lines where journal_entry_id = p_entry_id and account_id = p_account_id;
  v_rest := v_moved - sign(v_moved) * app.booked_part(v_company, (d ->> 'exchange_rate')::numeric, p_after, p_before - p_after);
  if v_rest = 0 then return; end if;
  perform app.post_entry(v_company, jsonb_build_object('date', (now() at time zone 'utc')::date, 'reference', d ->> 'number',
      'description', format('Rounding of %s', d ->> 'number'), 'source_type', 'exchange_rounding', 'source_id', p_entry_id,
      -- A credit and what it was used on can each leave a cent.
      'source_step', d ->> 'id'),
    jsonb_build_array(
      jsonb_build_object('account_id', p_account_id, 'contact_id', d ->> 'contact_id', case when v_rest > 0 then 'credit' else 'debit' end, abs(v_rest)),
      jsonb_build_object('account_id', app.default_account(v_company, 'rounding'), case when v_rest > 0 then 'debit' else 'credit' end, abs(v_rest))));
end $$;

create or replace function public.ledgra_delete_payment(p_kind text, p_payment_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  d jsonb;
begin
  if p_kind = 'bill' then
    select company_id, bill_id as document_id, journal_entry_id, payment_run_id into v from public.ledgra_bill_payments where id = p_payment_id;
  else
    select company_id, invoice_id as document_id, journal_entry_id, null::uuid as payment_run_id into v from public.ledgra_invoice_payments where id = p_payment_id;
  end if;
  perform app.require_finance(v.company_id, case p_kind when 'bill' then 'purchases.post' else 'sales.post' end);
  if v.payment_run_id is not null then
    raise exception 'This was paid in a payment run. Void the run instead.' using errcode = 'PT409';
  end if;
  d := app.take_document(p_kind, v.document_id);
  if v.journal_entry_id is not null then perform app.reverse_entry(v.journal_entry_id, null, p_reason); end if;
  if p_kind = 'bill' then delete from public.ledgra_bill_payments where id = p_payment_id;
  else delete from public.ledgra_invoice_payments where id = p_payment_id; end if;
  perform app.settle(p_kind, v.document_id);
  perform app.even_out(d, app.control_account(p_kind, d), v.journal_entry_id, (d ->> 'amount_paid')::numeric,
    (app.document_row(p_kind, v.document_id) ->> 'amount_paid')::numeric);
end $$;

create or replace function public.ledgra_take_back_credit(p_use_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_credit_uses;
  v_kind text;
  v_credit uuid;
  v_target text;
  v_document uuid;
  c jsonb;
  d jsonb;
  v_used numeric;
begin
  select * into v from public.ledgra_credit_uses where id = p_use_id;
  perform app.require_finance(v.company_id, case when v.vendor_credit_id is null then 'sales.post' else 'purchases.post' end);
  v_kind := case when v.vendor_credit_id is not null then 'vendor_credit' when v.retainer_id is not null then 'retainer' else 'credit_note' end;
  v_credit := coalesce(v.vendor_credit_id, v.retainer_id, v.credit_note_id);
  v_target := case when v.invoice_id is not null then 'invoice' when v.bill_id is not null then 'bill' end;
  v_document := coalesce(v.invoice_id, v.bill_id);
  c := app.take_document(v_kind, v_credit);
  if v_target is not null then d := app.take_document(v_target, v_document); end if;
  if v.journal_entry_id is not null then perform app.reverse_entry(v.journal_entry_id, null, p_reason); end if;
  delete from public.ledgra_credit_uses where id = p_use_id;
  perform app.settle_credit(v_kind, v_credit);
  v_used := (c ->> 'amount_applied')::numeric + coalesce((c ->> 'amount_refunded')::numeric, 0);
  perform app.even_out(c, app.control_account(v_kind, c), v.journal_entry_id, v_used, v_used - v.amount);
  if v_target is not null then
    perform app.settle(v_target, v_document);
    perform app.even_out(d, app.control_account(v_target, d), v.journal_entry_id, (d ->> 'amount_paid')::numeric,
      (app.document_row(v_target, v_document) ->> 'amount_paid')::numeric);
  end if;
end $$;
