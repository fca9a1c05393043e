-- Each morning: who has a follow-up that day, or had one while this machine was off, hears of it, or an owner once they have left, and what was deleted long ago comes to an end.

create or replace function app.purselo_plan_day(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_day constant date := app.workspace_day(p_workspace_id) + 1;
  v_due constant timestamptz := (v_day + time '06:00') at time zone app.workspace_zone(p_workspace_id);
begin
  perform public.schedule_work('purselo-morning', jsonb_build_object('workspace_id', id), v_due, id || ' ' || v_day)
  from public.workspaces where id = p_workspace_id;
end $$;

create or replace function app.purselo_plan_days() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.purselo_plan_day(workspace_id) from (select distinct workspace_id from added) w;
  return null;
end $$;

create or replace function public.purselo_morning(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_zone constant text := app.workspace_zone(p_workspace_id);
  v_today constant date := app.workspace_day(p_workspace_id);
begin
  perform app.notify(array_agg(a order by a.follow_up_at), 'follow_up_due', array[app.first_here(p_workspace_id, a.created_by)], jsonb_build_object(
    'notice', 'A follow-up is due', 'notices', '%s follow-ups are due', 'place', 'activities'))
  from public.purselo_activities a
  where a.workspace_id = p_workspace_id and a.completed_at is null
    and a.follow_up_at >= (v_today - 7)::timestamp at time zone v_zone and a.follow_up_at < (v_today + 1)::timestamp at time zone v_zone
    and not exists (
      select from public.notices n
      where n.workspace_id = p_workspace_id and n.event = 'follow_up_due' and a.id = any (n.record_ids)
        and n.user_id = app.first_here(p_workspace_id, a.created_by)
        and n.created_at >= (a.follow_up_at at time zone v_zone)::date::timestamp at time zone v_zone)
    and (a.deal_id is null or exists (
      select from public.purselo_deals d where d.workspace_id = a.workspace_id and d.id = a.deal_id and d.deleted_at is null))
  group by a.created_by;
  -- A meeting that was planned has taken place by now.
  update public.purselo_people p set last_contacted = met.at
  from (
    select a.person_id, max(a.scheduled_at) as at from public.purselo_activities a
    where a.workspace_id = p_workspace_id and a.scheduled_at > now() - interval '30 days' and app.purselo_is_contact(a)
    group by a.person_id) met
  where p.workspace_id = p_workspace_id and p.id = met.person_id and (p.last_contacted is null or p.last_contacted < met.at);
  -- What a company reported goes with its holding, which can come back for a while.
  delete from public.purselo_entries e
  where e.workspace_id = p_workspace_id and e.kind = 'report' and e.updated_at < now() - interval '30 days'
    and not exists (select from public.purselo_holdings h where h.workspace_id = e.workspace_id and h.id = app.as_id(e.data ->> 'portfolio_id'))
    and not exists (
      select from app.former_ids f
      where f.records = 'public.purselo_holdings'::regclass and f.key = app.as_id(e.data ->> 'portfolio_id') and f.noted_at > now() - interval '30 days');
  delete from public.purselo_deals where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
  delete from public.purselo_people where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
  delete from public.purselo_companies where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
end $$;
select app.offer('public.purselo_morning(uuid)', 'service_role');
