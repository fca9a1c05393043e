-- A summary of each day and week of contracts, and a log that answers in time.
create view app.pactora_log as
  select * from public.history
  where app = 'pactora' and workspace_id = any ((select app.my_agreement_workspaces())::uuid[])
    and case when is_gone then workspace_id = any ((select app.my_workspaces('admin'))::uuid[])
      else record_id not in (select unnest(app.my_closed_contracts())) end;
grant select on app.pactora_log to authenticated;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.pactora_log_lines(uuid,text,date,date,text);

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

create or replace function public.pactora_counts(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'pendingApprovals', count(a.id), 'mine', count(*) filter (where a.approver_id = auth.uid()),
    'overdueObligations', (select count(*) from public.pactora_obligations
      where workspace_id = p_workspace_id and status not in ('completed', 'waived') and due_date < day),
    'expiringSoon', (select count(*) from public.pactora_contracts
      where workspace_id = p_workspace_id and status = 'active' and not is_archived and expiration_date between day and day + 30))
  from (select app.workspace_day(p_workspace_id) as day) today
  left join public.pactora_approvals a on a.status = 'pending' and a.contract_id in (select id from public.pactora_contracts where workspace_id = p_workspace_id)
  group by day
$$;

select app.offer('public.pactora_counts(uuid)', 'authenticated');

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

create or replace function public.pactora_log(
  p_workspace_id uuid, p_type text default null, p_from date default null, p_to date default null, p_search text default null,
  p_before bigint default null, p_most int default 200
) returns setof public.history language plpgsql stable set search_path = '' as $$
declare
  v_zone constant text := app.workspace_zone(p_workspace_id);
  v_search constant text := '%' || regexp_replace(nullif(p_search, ''), '([\\%_])', '\\\1', 'g') || '%';
  v_since constant timestamptz := coalesce(p_from::timestamp at time zone v_zone, '-infinity');
  v_until timestamptz := coalesce((p_to + 1)::timestamp at time zone v_zone, 'infinity');
begin
  if p_before is not null then v_until := least(v_until, (select created_at from public.history where id = p_before)); end if;
  return query select * from app.pactora_log h
  where workspace_id = p_workspace_id and created_at >= v_since and (created_at < v_until or created_at = v_until and id < p_before)
    and (p_type is null or event = p_type)
    and (v_search is null or concat_ws(' ', event, record_title, actor_name, details::text) ilike v_search)
  order by created_at desc, id desc limit least(p_most, 1000);
end $$;

select app.offer('public.pactora_log(uuid,text,date,date,text,bigint,int)', 'authenticated');

create or replace function public.pactora_log_figures(
  p_workspace_id uuid, p_type text default null, p_from date default null, p_to date default null, p_search text default null
) returns jsonb language plpgsql stable set search_path = '' as $$
declare
  v_zone constant text := app.workspace_zone(p_workspace_id);
  v_search constant text := '%' || regexp_replace(nullif(p_search, ''), '([\\%_])', '\\\1', 'g') || '%';
  v_since constant timestamptz := coalesce(p_from::timestamp at time zone v_zone, '-infinity');
  v_until constant timestamptz := coalesce((p_to + 1)::timestamp at time zone v_zone, 'infinity');
  v_today constant timestamptz := app.workspace_day(p_workspace_id)::timestamp at time zone v_zone;
begin
  return (
    with groups as (
      select event, actor_id, count(*) as n, count(*) filter (where created_at >= v_today) as today from app.pactora_log
      where workspace_id = p_workspace_id and created_at >= v_since and created_at < v_until and (p_type is null or event = p_type)
        and (v_search is null or concat_ws(' ', event, record_title, actor_name, details::text) ilike v_search)
      group by event, actor_id)
    select jsonb_build_object('total', coalesce(sum(n), 0), 'uniqueActors', count(distinct actor_id), 'todayCount', coalesce(sum(today), 0),
      'topTypes', coalesce((select jsonb_agg(jsonb_build_array(event, n) order by n desc, event) from (
        select event, sum(n) as n from groups group by event order by n desc, event limit 8) t), '[]'))
    from groups);
end $$;

select app.offer('public.pactora_log_figures(uuid,text,date,date,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

select app.repeat_work('pactora-digest', 'app.pactora_plan_digest', 'workspace_id');
create trigger follow_digests after insert or update on public.pactora_settings for each row
  when (new.key in ('notif.dailyDigest', 'notif.weeklyReport')) execute function app.pactora_follow_digests();
select app.pactora_plan_digest(id) from public.workspaces;
