-- The log of all contracts: one line for each field that changed. "types" and figures are counted over all that fits, and not
-- over what a page holds.
create or replace function app.pactora_log_lines(p_workspace_id uuid, p_type text, p_from date, p_to date, p_search text)
returns setof public.history language sql stable set search_path = '' as $$
  select h.* from public.history h
  where h.workspace_id = p_workspace_id and h.app = 'pactora'
    and (p_type is null or h.event = p_type)
    and (p_from is null or h.created_at >= p_from::timestamp at time zone app.workspace_zone(p_workspace_id))
    and (p_to is null or h.created_at < (p_to + 1)::timestamp at time zone app.workspace_zone(p_workspace_id))
    and (coalesce(p_search, '') = '' or concat_ws(' ', h.event, h.record_title, h.actor_name, h.details::text)
      ilike '%' || regexp_replace(p_search, '([\\%_])', '\\\1', 'g') || '%')
$$;

create or replace function public.pactora_log(
  p_workspace_id uuid, p_type text default null, p_from date default null, p_to date default null, p_search text default null,
  p_before bigint default null, p_most int default 200
) returns setof public.history language sql stable set search_path = '' as $$
  select * from app.pactora_log_lines(p_workspace_id, p_type, p_from, p_to, p_search) h
  where p_before is null or h.id < p_before order by h.id desc limit least(p_most, 1000)
$$;
select app.offer('public.pactora_log(uuid,text,date,date,text,bigint,int)', 'authenticated');

create or replace function public.pactora_log_figures(
  p_workspace_id uuid, p_type text default null, p_from date default null, p_to date default null, p_search text default null
) returns jsonb language sql stable set search_path = '' as $$
  with lines as materialized (
    select event, actor_id, created_at from app.pactora_log_lines(p_workspace_id, p_type, p_from, p_to, p_search) l)
  select jsonb_build_object('total', count(*), 'uniqueActors', count(distinct actor_id),
    'todayCount', count(*) filter (where created_at >= app.workspace_day(p_workspace_id)::timestamp at time zone app.workspace_zone(p_workspace_id)),
    'topTypes', coalesce((select jsonb_agg(jsonb_build_array(event, n) order by n desc, event) from (
      select event, count(*) as n from lines group by event order by n desc, event limit 8) t), '[]'))
  from lines
$$;
select app.offer('public.pactora_log_figures(uuid,text,date,date,text)', 'authenticated');

-- Only where somebody chose for how long. For the daily work.
create or replace function app.pactora_shorten_log(p_workspace_id uuid) returns void language sql security definer set search_path = '' as $$
  delete from public.history
  where workspace_id = p_workspace_id and app = 'pactora'
    and created_at < now() - app.whole(app.pactora_setting(p_workspace_id, 'perm.dataRetentionDays')) * interval '1 day'
$$;
