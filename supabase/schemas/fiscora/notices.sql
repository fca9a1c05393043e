create or replace function public.ledgra_test_webhook(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_company uuid := (select company_id from public.ledgra_webhooks where id = p_id);
begin
  perform app.require_finance(v_company, 'admin');
  perform app.queue_delivery('fiscora', workspace_id, p_id, 'test', '{"message": "This is a test."}')
  from public.ledgra_companies where id = v_company;
end $$;
select app.offer('public.ledgra_test_webhook(uuid)', 'authenticated');

-- How the latest messages went, for a company's admins, who needn't be admins of the workspace.
create or replace function public.ledgra_webhook_log(p_company_id uuid)
returns table (id uuid, webhook text, event text, status text, status_code integer, error text, created_at timestamptz)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'admin');
  return query select d.id, w.name, d.event, d.status::text, d.status_code, d.error, d.created_at
  from public.ledgra_webhooks w join public.webhook_deliveries d on d.webhook_id = w.id
  where w.company_id = p_company_id order by d.created_at desc limit 50;
end $$;
select app.offer('public.ledgra_webhook_log(uuid)', 'authenticated');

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
  select jsonb_build_object(key, value) into v_own from public.ledgra_admin_settings where company_id = v.id and key = 'notifications';

  -- What people can be told of is shown to them until someone says otherwise.
  if app.setting_defaults() #> '{fiscora,notifications,events}' ? p_event and p_data ? 'text' then
    v_is_shown := app.setting('fiscora', v_own, 'notifications', 'channels', 'in_app', 'enabled')::boolean
      and app.setting('fiscora', v_own, 'notifications', 'events', p_event, 'in_app')::boolean;
    if v_is_shown or app.setting('fiscora', v_own, 'notifications', 'digest', 'enabled')::boolean then
      insert into public.ledgra_notices (company_id, area, event, text, place, is_shown)
      values (v.id, app.area_of_event(p_event), p_event, p_data ->> 'text', p_data ->> 'place', v_is_shown);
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

-- Looks once a day at what a new day changes: documents that fall due, returns, limits and planned statements.
-- A machine that was off for a while catches up.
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
  v_today := now() at time zone app.workspace_zone(c.workspace_id);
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

-- Whether what an event told of still waits for someone.
create or replace function public.ledgra_still_waits(p_event text, p_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select case p_event
    when 'reconciliation.drift' then exists (select from public.ledgra_archive_alerts where id = p_id and status = 'open')
    when 'invoice.overdue' then exists (select from public.ledgra_invoices where id = p_id and amount_due > 0)
    when 'bill.due' then exists (select from public.ledgra_bills where id = p_id and amount_due > 0)
    -- Where no rule names who agrees to an expense, the expense itself waits.
    when 'approval.requested' then exists (select from public.ledgra_approval_requests where id = p_id and status = 'pending')
      or exists (select from public.ledgra_expenses where id = p_id and status = 'pending' and submitted_at is not null)
    else false end
$$;
select app.offer('public.ledgra_still_waits(text,uuid)', 'service_role');

-- An invoice that made itself stands as "sent". When no letter went out after all tries, someone has to hand it over.
create or replace function app.tell_of_unsent_invoice() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into public.ledgra_notices (company_id, area, event, text, place)
  select i.company_id, 'sales', 'invoice.unsent', format('%s couldn''t be mailed to %s: %s', i.invoice_number, coalesce(c.email, 'its customer'),
    new.last_error), 'invoices/' || i.id
  from public.ledgra_invoices i left join public.ledgra_contacts c on c.id = i.contact_id
  where i.id::text = new.payload ->> 'invoice_id' and i.status <> 'void';
  return null;
end $$;
