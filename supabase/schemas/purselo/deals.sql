-- Deals of a fund, from the first call to the decision. What time and colleagues change about them, the database keeps.

-- The stages of a workspace that hasn't chosen its own. "sourced" and "closed" stay, since the figures go by them.
create or replace function app.purselo_first_stages(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.purselo_stages where workspace_id = p_workspace_id) then return; end if;
  insert into public.purselo_stages (workspace_id, key, name, color, default_probability, position)
  select w.id, s.key, s.name, s.color, s.probability, s.n from public.workspaces w, unnest(
    '{sourced,screening,meeting,diligence,committee,term_sheet,closed}'::text[],
    '{Sourced,Screening,Partner Meeting,Due Diligence,Investment Committee,Term Sheet,Closed}'::text[],
    '{#64748b,#0ea5e9,#6366f1,#8b5cf6,#f59e0b,#14b8a6,#22c55e}'::text[],
    '{5,10,25,45,65,85,100}'::int[]) with ordinality s (key, name, color, probability, n)
  where w.id = p_workspace_id
  on conflict do nothing;
end $$;

create or replace function public.purselo_begin(p_workspace_id uuid) returns void
language plpgsql set search_path = '' as $$
begin
  if p_workspace_id = any (app.my_workspaces('editor')) then perform app.purselo_first_stages(p_workspace_id); end if;
end $$;
select app.offer('public.purselo_begin(uuid)', 'authenticated');

create or replace function app.purselo_keep_stage() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'UPDATE' then
    new.key := old.key;
    return new;
  end if;
  -- A workspace that is being deleted takes them along.
  if not exists (select from public.workspaces where id = old.workspace_id) then return old; end if;
  if old.key in ('sourced', 'closed') then
    raise exception '“%” stays: the figures go by the first stage and the last.', old.name using errcode = 'PT409';
  end if;
  if exists (select from public.purselo_deals where workspace_id = old.workspace_id and stage_id = old.key and deleted_at is null) then
    raise exception 'There are still deals in “%”. Move them first.', old.name using errcode = 'PT409';
  end if;
  return old;
end $$;

-- The stage with the day on which it was reached, the committee's decision with its author, and the day of the end.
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

-- Taken up again by mistake, and decided as before on the same day: it was so all the time.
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

-- By which people know a deal: its company, which may not be among theirs yet.
create or replace function app.purselo_name_of(p_deal public.purselo_deals) returns text language sql immutable set search_path = '' as $$
  select case when p_deal.company_name in ('', 'Unknown') then p_deal.title else p_deal.company_name end
$$;

-- Investing begins the holding, with the deal's check and round; however many press at once, it is one. Taken back, the
-- holding goes as well, unless somebody has written in it since.
create or replace function app.purselo_follow_outcome() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'UPDATE' then
    -- What is corrected in the deal afterwards is so in its holding, too, unless somebody has entered something else there.
    update public.purselo_holdings h set
      invested_amount = case when invested_amount = old.check_size then new.check_size else invested_amount end,
      -- The money that came back is the same, and so another multiple of what was paid.
      moic = case when status = 'exited' and invested_amount = old.check_size and least(old.check_size, new.check_size) > 0
        then moic * old.check_size / new.check_size else moic end,
      round_type = case when round_type = old.round_type then new.round_type else round_type end,
      sector = case when sector = old.sector then new.sector else sector end,
      company_id = case when company_id is not distinct from old.company_id then new.company_id else company_id end,
      company_name = case when company_name = app.purselo_name_of(old)
        then app.purselo_name_of(new) else company_name end
    where h.workspace_id = new.workspace_id and h.deal_id = new.id
      and (new.check_size, new.round_type, new.sector, new.company_id, new.company_name, new.title)
        is distinct from (old.check_size, old.round_type, old.sector, old.company_id, old.company_name, old.title);
  end if;
  if new.outcome = 'invested' and (tg_op = 'INSERT' or old.outcome <> 'invested') then
    insert into public.purselo_holdings (workspace_id, deal_id, company_id, company_name, sector, round_type, invested_amount, invested_at)
    values (new.workspace_id, new.id, new.company_id, app.purselo_name_of(new), new.sector, new.round_type,
      new.check_size, (new.closed_at at time zone app.workspace_zone(new.workspace_id))::date)
    on conflict (workspace_id, deal_id) do nothing;
  elsif tg_op = 'UPDATE' and old.outcome = 'invested' and new.outcome <> 'invested' then
    delete from public.purselo_holdings h
    where h.workspace_id = new.workspace_id and h.deal_id = new.id and h.written_at is null and not exists (
      select from public.purselo_entries e
      where e.workspace_id = h.workspace_id and e.kind = 'report' and e.data ->> 'portfolio_id' = h.id::text);
  end if;
  return null;
end $$;

create or replace function app.purselo_note_writing() returns trigger language plpgsql set search_path = '' as $$
begin
  -- A company's new name arrives here by itself, and so does a new investment. One that was deleted and is back had its words.
  new.written_at := case when pg_trigger_depth() = 1 then now() else old.written_at end;
  return new;
end $$;

-- What happened to a deal stands among its activities, and colleagues hear of decisions.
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

create or replace function app.purselo_log(
  p_deal public.purselo_deals, p_title text, p_details jsonb, p_description text default null, p_type text default 'stage_change'
) returns void
language sql set search_path = '' as $$
  insert into public.purselo_activities (workspace_id, deal_id, company_id, type, title, description, scheduled_at, completed_at, details, created_by)
  values (p_deal.workspace_id, p_deal.id, p_deal.company_id, p_type, left(p_title, 1000), coalesce(p_description, ''), now(), now(), p_details, auth.uid())
$$;

-- Moves and decisions stand beneath the name of whoever made them, so nobody writes them anew.
create or replace function app.purselo_keep_log() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user in ('anon', 'authenticated') then
    raise exception 'What happened to a deal stays as it was noted.' using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;

-- For each stage that deals have left, but for those that were deleted, how often and after how many days. What was moved on at once was a slip of the hand,
-- and so was the move before it where it came back.
create or replace function public.purselo_stage_times(p_workspace_id uuid) returns table (stage_id text, moves bigint, days numeric)
language sql stable set search_path = '' as $$
  select move ->> 'from', count(*), round(avg((move ->> 'days')::numeric), 1)
  from (
    select details as move, lead(details) over (partition by deal_id order by scheduled_at, created_at) as next
    from public.purselo_activities where workspace_id = p_workspace_id and type = 'stage_change' and details ? 'from'
      and deal_id in (select id from public.purselo_deals where workspace_id = p_workspace_id and deleted_at is null)
  ) moved
  where (move ->> 'days') ~ '^[1-9]\d{0,5}$' and (next ->> 'days' = '0' and next ->> 'to' = move ->> 'from') is not true
  group by 1
$$;
select app.offer('public.purselo_stage_times(uuid)', 'authenticated');
