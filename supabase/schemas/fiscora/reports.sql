create or replace function app.group_of(p_id uuid, p_name text, p_missing text) returns jsonb language sql immutable set search_path = '' as $$
  select jsonb_build_object('key', coalesce(p_id::text, '__none__'), 'label', coalesce(p_name, p_missing))
$$;

create or replace function app.group_of(p_key text) returns jsonb language sql immutable set search_path = '' as $$
  select jsonb_build_object('key', coalesce(p_key, 'unknown'), 'label', app.readable(coalesce(p_key, 'unknown')))
$$;

create or replace function app.plan_custom_report() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and new.frequency = old.frequency and new.email = old.email then return new; end if;
  new.pending_run_at := null;
  new.last_error := null;
  new.next_run_at := null;
  if new.frequency = 'off' then return new; end if;
  if not app.reads_reports(new.company_id, new.email) then
    raise exception 'Reports go only to people who may see them. Nobody with this address may see those of this company.'
      using errcode = '23514';
  end if;
  new.next_run_at := app.next_report_run(new.company_id, new.frequency);
  return new;
end $$;

create or replace function app.await_custom_report() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('fiscora-report', jsonb_build_object('report_id', new.id, 'run_at', new.next_run_at), new.next_run_at,
    format('%s %s', new.id, extract(epoch from new.next_run_at)));
  return null;
end $$;

-- Begins a run: the next one is planned first, so that a letter that fails doesn't end the schedule. Gives
-- nothing for a run that was sent, called off or put elsewhere, or whose reader may not see it any more.
create or replace function public.ledgra_begin_report(p_report_id uuid, p_run_at timestamptz) returns setof public.ledgra_custom_reports
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_custom_reports;
begin
  select * into v from public.ledgra_custom_reports where id = p_report_id for update;
  if v.next_run_at = p_run_at then
    update public.ledgra_custom_reports
    set pending_run_at = p_run_at, next_run_at = app.next_report_run(company_id, frequency) where id = p_report_id;
  elsif v.pending_run_at is distinct from p_run_at then
    return;
  end if;
  if not app.reads_reports(v.company_id, v.email) then
    update public.ledgra_custom_reports
    set pending_run_at = null, last_error = 'This address may not see the reports of this company any more.' where id = p_report_id;
    return;
  end if;
  return query select * from public.ledgra_custom_reports where id = p_report_id;
end $$;
select app.offer('public.ledgra_begin_report(uuid,timestamp with time zone)', 'service_role');

create or replace function public.ledgra_sums(p_company_id uuid, p_from date default null, p_to date default null, p_by text[] default '{}')
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (select coalesce(jsonb_agg(s), '[]') from app.ledger_sums(p_company_id, p_from, p_to, p_by) s);
end $$;
select app.offer('public.ledgra_sums(uuid,date,date,text[])', 'authenticated');

-- Plans the next look at a company's books.
create or replace function app.plan_watch(p_company_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_next timestamptz;
begin
  if not app.has_finance_company(p_company_id) then return; end if;
  v_next := app.next_report_run(p_company_id, 'daily');
  perform public.schedule_work('fiscora-watch', jsonb_build_object('company_id', p_company_id), v_next,
    format('%s %s', p_company_id, extract(epoch from v_next)));
end $$;

create or replace function app.tell_of_report() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_finance(new.company_id, 'report.ready', jsonb_build_object('id', new.id, 'text', format('"%s" was mailed to %s.', new.name, trim(new.email))));
  return null;
end $$;
