-- Somebody has judged the chance of this deal: it no longer follows the stages.
alter table public.purselo_deals add column probability_judged boolean not null default false;
update public.purselo_deals d set probability_judged = true
from public.purselo_stages s
-- Imported ones begin with 10.
where s.workspace_id = d.workspace_id and s.key = d.stage_id and d.probability not in (s.default_probability, 10);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.purselo_settle_deal() returns trigger language plpgsql set search_path = '' as $$
declare
  v_today constant date := app.workspace_day(new.workspace_id);
  v_zone constant text := app.workspace_zone(new.workspace_id);
begin
  if tg_op = 'INSERT' or new.stage_id <> old.stage_id or new.deleted_at is null and old.deleted_at is not null then
    perform app.purselo_first_stages(new.workspace_id);
    -- A colleague deleted the stage while this was under way.
    if not exists (select from public.purselo_stages where workspace_id = new.workspace_id and key = new.stage_id) then
      new.stage_id := 'sourced';
    end if;
  end if;
  if tg_op = 'INSERT' then
    new.stage_since := v_today;
    new.former_stage := null;
    new.former_since := null;
  elsif new.stage_id <> old.stage_id then
    -- Moved by mistake and back again on the same day: it was there all the time.
    new.stage_since := case when new.stage_id = old.former_stage and old.stage_since = v_today then old.former_since else v_today end;
    new.former_stage := old.stage_id;
    new.former_since := old.stage_since;
  else
    new.stage_since := old.stage_since;
    new.former_stage := old.former_stage;
    new.former_since := old.former_since;
  end if;

  if tg_op = 'INSERT' or new.ic_status <> old.ic_status then
    new.ic_decided_by := case when new.ic_status <> 'pending' then auth.uid() end;
    new.ic_decided_at := case when new.ic_status <> 'pending' then now() end;
  elsif current_user in ('anon', 'authenticated') then
    new.ic_decided_by := old.ic_decided_by;
    new.ic_decided_at := old.ic_decided_at;
  end if;

  if tg_op = 'INSERT' then
    new.closed_at := case when new.outcome <> 'active' then now() end;
  elsif new.outcome = old.outcome then
    new.closed_at := old.closed_at;
  elsif new.outcome = 'active' then
    new.closed_at := null;
    -- Once it was decided, it waited no longer.
    if new.stage_id = old.stage_id then
      new.stage_since := old.stage_since + greatest(0, v_today - greatest(old.stage_since, (old.closed_at at time zone v_zone)::date));
    end if;
  else
    new.closed_at := coalesce(app.purselo_closed_before(new), now());
    if new.closed_at < now() and new.stage_id = old.stage_id then
      new.stage_since := old.stage_since - (v_today - (new.closed_at at time zone v_zone)::date);
    end if;
  end if;
  if new.outcome = 'active' then new.outcome_reason := null; end if;
  return new;
end $$;

create or replace function app.purselo_closed_before(p_deal public.purselo_deals) returns timestamptz
language sql stable set search_path = '' as $$
  select case when outcomes[1] = 'active' and outcomes[2] = p_deal.outcome
    and (moments[1] at time zone zone)::date = app.workspace_day(p_deal.workspace_id) then moments[2] end
  from (
    select app.workspace_zone(p_deal.workspace_id) as zone,
      array_agg(details ->> 'outcome' order by scheduled_at desc) as outcomes, array_agg(scheduled_at order by scheduled_at desc) as moments
    from public.purselo_activities where workspace_id = p_deal.workspace_id and deal_id = p_deal.id and details ? 'outcome'
  ) told
$$;

create or replace function app.purselo_name_of(p_deal public.purselo_deals) returns text language sql immutable set search_path = '' as $$
  select case when p_deal.company_name in ('', 'Unknown') then p_deal.title else p_deal.company_name end
$$;

create or replace function app.purselo_follow_outcome() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.outcome = 'invested' and (tg_op = 'INSERT' or old.outcome <> 'invested') then
    insert into public.purselo_holdings (workspace_id, deal_id, company_id, company_name, sector, round_type, invested_amount, invested_at)
    values (new.workspace_id, new.id, new.company_id, app.purselo_name_of(new), new.sector, new.round_type,
      new.check_size, (new.closed_at at time zone app.workspace_zone(new.workspace_id))::date)
    on conflict (workspace_id, deal_id) do nothing;
  elsif new.outcome = 'invested' then
    -- What is corrected in the deal afterwards is so in its holding, too, unless somebody has entered something else there.
    update public.purselo_holdings h set
      invested_amount = case when invested_amount = old.check_size then new.check_size else invested_amount end,
      round_type = case when round_type = old.round_type then new.round_type else round_type end,
      sector = case when sector = old.sector then new.sector else sector end,
      company_id = case when company_id is not distinct from old.company_id then new.company_id else company_id end,
      company_name = case when company_name = app.purselo_name_of(old)
        then app.purselo_name_of(new) else company_name end
    where h.workspace_id = new.workspace_id and h.deal_id = new.id
      and (new.check_size, new.round_type, new.sector, new.company_id, new.company_name, new.title)
        is distinct from (old.check_size, old.round_type, old.sector, old.company_id, old.company_name, old.title);
  elsif tg_op = 'UPDATE' and old.outcome = 'invested' then
    delete from public.purselo_holdings h
    where h.workspace_id = new.workspace_id and h.deal_id = new.id and h.written_at is null and not exists (
      select from public.purselo_entries e
      where e.workspace_id = h.workspace_id and e.kind = 'report' and e.data ->> 'portfolio_id' = h.id::text);
  end if;
  return null;
end $$;

create or replace function app.purselo_tell_of_deal() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_name constant text := app.purselo_name_of(new);
  v_stages constant jsonb := (select jsonb_object_agg(key, name) from public.purselo_stages where workspace_id = new.workspace_id);
  -- What is decided waits no longer in its stage.
  v_left constant date := coalesce((old.closed_at at time zone app.workspace_zone(new.workspace_id))::date, app.workspace_day(new.workspace_id));
begin
  if new.stage_id <> old.stage_id then
    perform app.purselo_log(new, format('%s → %s', coalesce(v_stages ->> old.stage_id, old.stage_id), v_stages ->> new.stage_id),
      jsonb_build_object('from', old.stage_id, 'to', new.stage_id, 'days', greatest(0, v_left - old.stage_since)));
  end if;
  if new.outcome <> old.outcome then
    perform app.purselo_log(new, case new.outcome when 'invested' then 'Invested' when 'passed' then 'Passed' else 'Taken up again' end,
      jsonb_build_object('outcome', new.outcome), new.outcome_reason);
    perform app.happened(new, new.outcome, app.workspace_team(new.workspace_id), jsonb_build_object(
      'notice', case new.outcome when 'invested' then 'Invested in ' when 'passed' then 'Passed on ' else 'Taken up again: ' end || v_name,
      'message', coalesce(new.outcome_reason, '')));
  end if;
  if new.ic_status <> old.ic_status then
    perform app.purselo_log(new, 'Committee: ' || new.ic_status, jsonb_build_object('committee', new.ic_status), p_type => 'ic_presentation');
    perform app.happened(new, 'committee', app.workspace_team(new.workspace_id), jsonb_build_object(
      'from', old.ic_status, 'to', new.ic_status, 'notice', format('The committee on %s: %s', v_name, new.ic_status)));
  end if;
  return null;
end $$;

create or replace function public.purselo_stage_times(p_workspace_id uuid) returns table (stage_id text, moves bigint, days numeric)
language sql stable set search_path = '' as $$
  select move ->> 'from', count(*), round(avg((move ->> 'days')::numeric), 1)
  from (
    select details as move, lead(details) over (partition by deal_id order by scheduled_at, created_at) as next
    from public.purselo_activities where workspace_id = p_workspace_id and type = 'stage_change' and details ? 'from'
  ) moved
  where (move ->> 'days') ~ '^[1-9]\d{0,5}$' and (next ->> 'days' = '0' and next ->> 'to' = move ->> 'from') is not true
  group by 1
$$;

select app.offer('public.purselo_stage_times(uuid)', 'authenticated');

create or replace function public.purselo_morning(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_zone constant text := app.workspace_zone(p_workspace_id);
  v_today constant date := app.workspace_day(p_workspace_id);
begin
  perform app.notify(array_agg(a order by a.follow_up_at), 'follow_up_due', array[app.first_here(p_workspace_id, a.created_by)], jsonb_build_object(
    'notice', 'A follow-up is due today', 'notices', '%s follow-ups are due today', 'place', 'activities'))
  from public.purselo_activities a
  where a.workspace_id = p_workspace_id and a.completed_at is null
    and a.follow_up_at >= v_today::timestamp at time zone v_zone and a.follow_up_at < (v_today + 1)::timestamp at time zone v_zone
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
    and not exists (select from public.purselo_holdings h where h.workspace_id = e.workspace_id and h.id = app.as_id(e.data ->> 'portfolio_id'));
  delete from public.purselo_deals where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
  delete from public.purselo_people where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
  delete from public.purselo_companies where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
end $$;

select app.offer('public.purselo_morning(uuid)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

-- Nor does anybody turn a colleague's note into a decision, or a decision of their own making.
create trigger honest_log before insert or update of details on public.purselo_activities for each row
  when (new.details ?| '{from,to,outcome,committee}') execute function app.purselo_keep_log();
