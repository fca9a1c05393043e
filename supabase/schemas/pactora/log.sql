-- The log of all contracts, from app.pactora_log: that works out once what is closed to the caller, and not for each of a
-- million lines. Figures are counted over all that fits, and not over what a page holds.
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

-- Only where somebody chose for how long. For the daily work.
create or replace function app.pactora_shorten_log(p_workspace_id uuid) returns void language sql security definer set search_path = '' as $$
  delete from public.history
  where workspace_id = p_workspace_id and app = 'pactora'
    and created_at < now() - app.days(app.pactora_setting(p_workspace_id, 'perm.dataRetentionDays'))
$$;
