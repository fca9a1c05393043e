-- A summary of each day, and on Mondays one of the week, for everybody who works on contracts: where the workspace wants them.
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

-- What each of them is written this morning, counted over the contracts that they may see.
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
