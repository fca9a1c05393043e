-- A summary of each day and week of contracts, and imports that know what came before.
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.pactora_figures(p_workspace_id uuid) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_base constant text := app.dealwright_currency(p_workspace_id);
  v_today constant date := app.workspace_day(p_workspace_id);
  v_figures jsonb;
begin
  perform app.pactora_ask_rates(p_workspace_id, v_base);
  with groups as (
    select status, contract_type, currency, date_trunc('month', created_at)::date as month, count(*) as n, sum(value) as value,
      count(*) filter (where expiration_date between v_today and v_today + 30) as expiring,
      sum(value) filter (where expiration_date between v_today and v_today + 90) as ending_value
    from public.pactora_contracts where workspace_id = p_workspace_id and not is_archived group by 1, 2, 3, 4
  ), rates as (
    select currency, app.dealwright_rate(p_workspace_id, currency, v_base, v_today) as rate from (select distinct currency from groups) c
  ), worth as (
    select g.*, g.value * rate as worth, ending_value * rate as ending_worth from groups g join rates using (currency)
  )
  select jsonb_build_object(
    'currency', v_base, 'count', coalesce(sum(n), 0), 'value', coalesce(sum(worth), 0),
    'active', coalesce(sum(n) filter (where status in ('active', 'renewed')), 0),
    'active_value', coalesce(sum(worth) filter (where status in ('active', 'renewed')), 0),
    'expiring', coalesce(sum(expiring) filter (where status = 'active'), 0),
    'ending_value', coalesce(sum(ending_worth) filter (where status = 'active'), 0),
    'currencies', coalesce((select jsonb_agg(currency order by currency) from rates), '[]'),
    'missing', coalesce((select jsonb_agg(currency order by currency) from rates where rate is null and currency in (select currency from groups where value > 0)), '[]'),
    'statuses', coalesce((select jsonb_object_agg(status, s) from (
      select status, jsonb_build_object('count', sum(n), 'value', coalesce(sum(worth), 0)) as s from worth group by status) t), '{}'),
    'types', coalesce((select jsonb_object_agg(contract_type, s) from (
      select contract_type, jsonb_build_object('count', sum(n), 'value', coalesce(sum(worth), 0)) as s from worth group by contract_type) t), '{}'),
    'ends', coalesce((select jsonb_agg(jsonb_build_object('month', month, 'count', n, 'value', value) order by month) from (
      select date_trunc('month', expiration_date)::date as month, count(*) as n,
        coalesce(sum(c.value * (select rate from rates r where r.currency = c.currency)), 0) as value
      from public.pactora_contracts c
      where workspace_id = p_workspace_id and not is_archived and status in ('active', 'renewed', 'signed')
        and expiration_date >= date_trunc('month', v_today) and expiration_date < date_trunc('month', v_today) + interval '12 months'
      group by 1) t), '[]'),
    'months', coalesce((select jsonb_agg(jsonb_build_object('month', month, 'count', n, 'value', value) order by month) from (
      select month, sum(n) as n, coalesce(sum(worth), 0) as value from worth where month > v_today - interval '12 months' group by month) t), '[]'))
  into v_figures from worth;
  return v_figures;
end $$;

select app.offer('public.pactora_figures(uuid)', 'authenticated');

create or replace function app.pactora_plan_digest(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v_tomorrow constant date := app.workspace_day(p_workspace_id) + 1;
begin
  if 'true' = any (array[app.pactora_setting(p_workspace_id, 'notif.dailyDigest'), app.pactora_setting(p_workspace_id, 'notif.weeklyReport')]) then
    perform public.schedule_work('pactora-digest', jsonb_build_object('workspace_id', id),
      (v_tomorrow + time '07:00') at time zone app.workspace_zone(id), id || ' ' || v_tomorrow)
    from public.workspaces where id = p_workspace_id;
  end if;
end $$;

create or replace function app.pactora_follow_digests() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.pactora_plan_digest(new.workspace_id);
  return null;
end $$;

create or replace function public.pactora_digests(p_workspace_id uuid) returns table (user_id uuid, kind text, digest jsonb)
language plpgsql set search_path = '' as $$
declare
  v_today constant date := app.workspace_day(p_workspace_id);
  v_until constant timestamptz := v_today::timestamp at time zone app.workspace_zone(p_workspace_id);
  v record;
begin
  for v in
    select m.user_id as person, k.kind, (v_today - k.days)::timestamp at time zone app.workspace_zone(p_workspace_id) as since
    from public.workspace_members m cross join (values ('daily', 'notif.dailyDigest', 1), ('weekly', 'notif.weeklyReport', 7)) k (kind, setting, days)
    where m.workspace_id = p_workspace_id and app.role_rank(m.role) >= app.role_rank('editor')
      and app.pactora_setting(p_workspace_id, k.setting) = 'true' and (k.kind = 'daily' or extract(isodow from v_today) = 1)
    order by 1, 2
  loop
    perform app.act_as(v.person);
    digest := jsonb_build_object('happened', (
      select jsonb_agg(jsonb_build_object('event', event, 'count', n, 'titles', titles) order by n desc, event) from (
        select event, count(distinct record_id) as n, (array_agg(distinct record_title))[:5] as titles from app.pactora_log
        where workspace_id = p_workspace_id and created_at >= v.since and created_at < v_until group by event) e));
    if v.kind = 'weekly' then
      digest := digest || jsonb_build_object('figures', public.pactora_figures(p_workspace_id), 'ending', (
        select jsonb_agg(jsonb_build_object('title', title, 'day', expiration_date) order by expiration_date, id) from (
          select * from public.pactora_contracts where workspace_id = p_workspace_id and not is_archived and status = 'active'
            and expiration_date between v_today and v_today + 30 order by expiration_date, id limit 20) c));
    end if;
    perform app.act_as(null);
    user_id := v.person;
    kind := v.kind;
    return next;
  end loop;
end $$;

select app.offer('public.pactora_digests(uuid)', 'service_role');

create or replace function public.pactora_import(p_workspace_id uuid, p_rows jsonb) returns int
language plpgsql set search_path = '' as $$
declare
  v record;
  v_count int := 0;
  -- Of what comes at once the last is on top, as of what comes one after the other.
  v_ids constant uuid[] := array(select gen_random_uuid() as id from jsonb_array_elements(p_rows) order by 1 desc);
begin
  if jsonb_array_length(p_rows) > 500 then
    raise exception 'These are too many at once: at most 500 can be sent.' using errcode = 'PT413', detail = 'too_many';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  for v in
    select r, n from jsonb_array_elements(p_rows) with ordinality e (r, n)
    where n not in (
      select n from jsonb_array_elements(p_rows) with ordinality e (r, n)
      join public.pactora_contracts c on c.workspace_id = p_workspace_id and c.title = r ->> 'title'
      where case when r ->> 'contract_number' <> '' then c.contract_number = r ->> 'contract_number'
        else (c.counterparty, c.effective_date, c.expiration_date, c.value) is not distinct from
          (r ->> 'counterparty', (r ->> 'effective_date')::date, (r ->> 'expiration_date')::date, (r ->> 'value')::numeric) end)
    order by n
  loop
    perform public.pactora_draw_up(v.r || jsonb_build_object('workspace_id', p_workspace_id, 'id', v_ids[v.n]),
      case when v.r ->> 'counterparty' is null then '[]' else jsonb_build_array(jsonb_build_object(
        'name', v.r ->> 'counterparty', 'company', v.r ->> 'counterparty', 'email', v.r ->> 'email')) end);
    v_count := v_count + 1;
  end loop;
  perform set_config('app.is_quiet', '', true);
  return v_count;
end $$;

select app.offer('public.pactora_import(uuid,jsonb)', 'authenticated');

create or replace function public.pactora_draw_up(
  p_contract jsonb, p_parties jsonb default '[]', p_template_id uuid default null, p_content jsonb default null
) returns public.pactora_contracts language plpgsql set search_path = '' as $$
declare
  v public.pactora_contracts := jsonb_populate_record(null::public.pactora_contracts, p_contract);
  v_content jsonb := p_content;
begin
  insert into public.pactora_contracts (id, workspace_id, owner_id, title, description, contract_type, status, priority, department, tags, custom_fields,
    value, currency, effective_date, expiration_date, notice_period_days, auto_renew, renewal_terms, jurisdiction, governing_law, contract_number)
  values (coalesce(v.id, gen_random_uuid()), v.workspace_id, coalesce(v.owner_id, auth.uid()), v.title, v.description, coalesce(v.contract_type, 'custom'), coalesce(v.status, 'draft'),
    coalesce(v.priority, 'medium'), v.department, coalesce(v.tags, '{}'), coalesce(v.custom_fields, '{}'), v.value, coalesce(v.currency, 'USD'),
    v.effective_date, v.expiration_date, v.notice_period_days, coalesce(v.auto_renew, false), v.renewal_terms, v.jurisdiction, v.governing_law,
    v.contract_number)
  returning * into v;
  insert into public.pactora_parties (contract_id, name, company, email, role, sequence)
  select v.id, trim(p ->> 'name'), nullif(trim(p ->> 'company'), ''), nullif(lower(trim(p ->> 'email')), ''), coalesce(p ->> 'role', 'counterparty'), n
  from jsonb_array_elements(app.list(p_parties)) with ordinality e (p, n) where trim(p ->> 'name') <> '';
  if p_template_id is not null then
    select content into v_content from public.scrivana_documents where record_table = 'pactora_templates' and record_id = p_template_id;
    perform app.pactora_count_use(p_template_id);
  end if;
  if v_content is not null then
    perform public.open_record_text('pactora_contracts', v.id, v_content), app.pactora_seat_parties(v.id);
  end if;
  select * into v from public.pactora_contracts where id = v.id;
  return v;
end $$;

select app.offer('public.pactora_draw_up(jsonb,jsonb,uuid,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

select app.repeat_work('pactora-digest', 'app.pactora_plan_digest', 'workspace_id');
create trigger follow_digests after insert or update on public.pactora_settings for each row
  when (new.key in ('notif.dailyDigest', 'notif.weeklyReport')) execute function app.pactora_follow_digests();
select app.pactora_plan_digest(id) from public.workspaces;
