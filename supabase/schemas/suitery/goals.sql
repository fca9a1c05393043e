-- The goals that the caller may change: an admin's whole organisation, a lead's teams, and everyone's own.
create or replace function app.my_goals() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.organization_goals
  where organization_id = any ((select app.my_organizations())::uuid[]) and (
    organization_id = any ((select app.my_organizations('org_admin'))::uuid[])
    or team_id = any ((select app.my_led_teams())::uuid[]) or owner_id = (select auth.uid()))
$$;

-- How far a figure is from where it started to where it should be, up or down, in percent. What isn't reached is no 100.
create or replace function app.measured_progress(p_start numeric, p_now numeric, p_target numeric) returns int
language sql immutable set search_path = '' as $$
  select case when p_start = p_target then 100 * (p_now >= p_target)::int
    when (p_now - p_start) / (p_target - p_start) >= 1 then 100
    else least(99, greatest(0, floor((p_now - p_start) / (p_target - p_start) * 100 + 0.5))) end::int
$$;

create or replace function app.complete_goal() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_parent public.organization_goals;
  v_manages boolean;
begin
  if new.parent_goal_id is not null then
    select * into v_parent from public.organization_goals where id = new.parent_goal_id;
    if v_parent.organization_id is distinct from new.organization_id or v_parent.goal_type <> 'objective' or v_parent.id = new.id then
      raise exception 'A key result belongs to an objective of its organization.' using errcode = '23514';
    end if;
    if tg_op = 'UPDATE' and old.parent_goal_id is null and exists (select from public.organization_goals where parent_goal_id = new.id) then
      raise exception 'An objective with key results can''t become one itself.' using errcode = '23514';
    end if;
    new.goal_type := 'key_result';
    -- Deeper down, the objective or the end of its cycle says so, and isn't written yet.
    if pg_trigger_depth() = 1 then new.cycle_id := v_parent.cycle_id; end if;
    if new.target_value is not null and new.current_value is not null then
      new.start_value := coalesce(new.start_value, 0);
      new.progress := app.measured_progress(new.start_value, new.current_value, new.target_value);
    end if;
  else
    new.goal_type := 'objective';
    -- How far an objective is, its key results say.
    if tg_op = 'UPDATE' and pg_trigger_depth() = 1 and exists (select from public.organization_goals where parent_goal_id = new.id) then
      new.progress := old.progress;
    end if;
  end if;
  if new.progress > 0 and new.status = 'not_started' and (tg_op = 'INSERT' or old.progress = 0) then new.status := 'in_progress'; end if;
  if auth.uid() is null or pg_trigger_depth() > 1 then return new; end if;
  -- These tell of its latest check-in, and nobody else does.
  new.last_checkin_at := case when tg_op = 'UPDATE' then old.last_checkin_at end;
  new.confidence := case when tg_op = 'UPDATE' then old.confidence end;

  v_manages := new.organization_id = any (app.my_organizations('org_admin'));
  if tg_op = 'UPDATE' and not v_manages and not coalesce(old.team_id = any (app.my_led_teams()), false)
    and (new.team_id, new.parent_goal_id, new.owner_id, new.cycle_id) is distinct from (old.team_id, old.parent_goal_id, old.owner_id, old.cycle_id)
  then
    raise exception 'Whom a goal belongs to is for its team''s lead or an admin to say.' using errcode = '42501';
  end if;
  if tg_op = 'UPDATE' and new.team_id is distinct from old.team_id and not v_manages and not coalesce(new.team_id = any (app.my_led_teams()), false) then
    raise exception 'You can give a goal only to a team that you lead.' using errcode = '42501';
  end if;
  -- A key result moves its objective, so that must be one's own to change, too.
  if new.parent_goal_id is not null and (tg_op = 'INSERT' or new.parent_goal_id is distinct from old.parent_goal_id)
    and not v_manages and not coalesce(v_parent.team_id = any (app.my_led_teams()), false)
  then
    raise exception 'This objective belongs to another team.' using errcode = '42501';
  end if;
  return new;
end $$;

-- With an objective go its key results and all that was told of them, so those must be one's own to delete, too.
create or replace function app.keep_others_results() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if auth.uid() is not null and pg_trigger_depth() = 1 and not old.organization_id = any (app.my_organizations('org_admin'))
    and exists (
      select from public.organization_goals
      where parent_goal_id = old.id and not coalesce(team_id = any (app.my_led_teams()), false))
  then
    raise exception 'Some key results of this objective belong to others. An admin can delete it.' using errcode = '42501';
  end if;
  return old;
end $$;

-- An objective stands where its key results stand, on average. So every screen tells the same of it. Worked out once for
-- all that a request changes: thousands of key results of one objective would hold up everybody.
create or replace function app.follow_key_results() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_ids uuid[];
begin
  if tg_op = 'INSERT' then
    v_ids := array(select distinct parent_goal_id from added where parent_goal_id is not null);
  elsif tg_op = 'DELETE' then
    v_ids := array(select distinct parent_goal_id from gone where parent_goal_id is not null);
  else
    v_ids := array(
      select distinct p from added a join gone g using (id), unnest(array[a.parent_goal_id, g.parent_goal_id]) p
      where p is not null and (a.progress, a.parent_goal_id) is distinct from (g.progress, g.parent_goal_id));
  end if;
  if v_ids = '{}' then return null; end if;
  -- Of two key results that move at the same moment, the second one must see the first.
  perform from public.organization_goals where id = any (v_ids) order by id for no key update;
  update public.organization_goals o set progress = k.progress
  from (
    select parent_goal_id, floor(avg(progress) + 0.5)::int as progress from public.organization_goals
    where parent_goal_id = any (v_ids) group by 1
  ) k where o.id = k.parent_goal_id and o.progress <> k.progress;
  return null;
end $$;

-- Key results are in the cycle of their objective, wherever that goes.
create or replace function app.follow_objective() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.organization_goals set cycle_id = new.cycle_id where parent_goal_id = new.id and cycle_id is distinct from new.cycle_id;
  return null;
end $$;

-- A check-in tells how far a goal is, and from then on the goal says so itself.
create or replace function app.follow_checkin() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.organization_goals g set last_checkin_at = new.created_at, confidence = new.confidence,
    current_value = coalesce(new.current_value, g.current_value),
    progress = case when exists (select from public.organization_goals k where k.parent_goal_id = g.id) then g.progress else new.progress_snapshot end
  where g.id = new.goal_id;
  return null;
end $$;

-- Without its latest check-in, a goal stands again where the one before had put it.
create or replace function app.forget_checkin() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_last public.organization_goal_checkins;
begin
  select * into v_last from public.organization_goal_checkins where goal_id = old.goal_id order by created_at desc, id limit 1;
  update public.organization_goals g set last_checkin_at = v_last.created_at, confidence = v_last.confidence,
    -- What was entered by hand since then stays, and so does the average of key results.
    progress = case when g.progress = old.progress_snapshot
      and not exists (select from public.organization_goals k where k.parent_goal_id = g.id)
      then coalesce(v_last.progress_snapshot, g.progress) else g.progress end,
    current_value = case when g.current_value = old.current_value
      then coalesce(v_last.current_value, old.former_value) else g.current_value end
  where g.id = old.goal_id and g.last_checkin_at = old.created_at;
  return null;
end $$;

create or replace function app.complete_checkin() returns trigger language plpgsql security definer set search_path = '' as $$
declare v public.organization_goals;
begin
  select * into v from public.organization_goals where id = new.goal_id;
  new.organization_id := v.organization_id;
  new.user_id := coalesce(auth.uid(), new.user_id);
  new.created_at := now();
  new.former_value := v.current_value;
  if v.parent_goal_id is null or v.target_value is null then new.current_value := null; end if;
  new.progress_snapshot := case
    when new.current_value is not null then app.measured_progress(coalesce(v.start_value, 0), new.current_value, v.target_value)
    -- The progress of an objective with key results is theirs, and that of a measured one its figure's.
    when v.start_value is not null and v.current_value is not null and v.target_value is not null
      or exists (select from public.organization_goals where parent_goal_id = v.id) then v.progress
    else new.progress_snapshot end;
  return new;
end $$;

create or replace function app.seed_goal_templates(p_organization_id uuid) returns void language sql security definer set search_path = '' as $$
  insert into public.organization_goal_templates (organization_id, name, description, category, icon, template_data, is_system, created_by)
  select p_organization_id, name, description, category, icon,
    jsonb_build_object('objective_title', title, 'objective_description', about, 'key_results', key_results::jsonb), true, auth.uid()
  from (values
    ('Revenue growth', 'Grow recurring revenue from new and existing customers', 'growth', '📈', 'Grow recurring revenue',
      'More customers who stay longer and need more of what we do.',
      '["Win 20 new customers", "Keep 95% of last quarter''s revenue", "Raise the average contract by 10%"]'),
    ('Customer satisfaction', 'Answer faster and solve more at the first try', 'customers', '💬', 'Make customers glad they called',
      'Every question gets a good answer, and soon.',
      '["Answer within 4 hours", "Solve 80% at first contact", "Reach a satisfaction of 4.5 of 5"]'),
    ('Product launch', 'Bring something new to its first users', 'product', '🚀', 'Launch the new product',
      'From the first prototype to people who use it every week.',
      '["Test with 10 customers", "Close all blocking faults", "100 weekly users a month after launch"]'),
    ('Quality', 'Fewer faults, found earlier', 'product', '🛡️', 'Ship work that holds',
      'What we deliver does what it says, also under load.',
      '["Halve the faults that customers report", "Mend urgent ones within a day", "Look back on every outage within a week"]'),
    ('Hiring', 'Find the right people and help them start well', 'people', '🤝', 'Build the team that we need',
      'Open places are filled with people who stay.',
      '["Fill 5 open positions", "First offer within 30 days", "Every newcomer has a plan for 90 days"]'),
    ('Team health', 'Work that people can keep up', 'people', '🌱', 'Keep the team healthy',
      'Time for deep work, clear priorities, and rest.',
      '["Every member has a talk each month", "No more than 10% overtime", "Raise the pulse survey to 8 of 10"]'),
    ('Cost control', 'Know what things cost and spend on what counts', 'operations', '⚖️', 'Spend on what counts',
      'Costs grow more slowly than revenue.',
      '["Review all subscriptions", "Cut unused services by 20%", "Every team knows its budget"]')
  ) as t (name, description, category, icon, title, about, key_results)
$$;

-- Whoever deletes every template begins again with those that came along.
create or replace function app.renew_goal_templates() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.seed_goal_templates(id) from public.organizations o
  where id in (select organization_id from gone)
    and not exists (select from public.organization_goal_templates where organization_id = o.id);
  return null;
end $$;

-- How often each member has told how a goal goes.
create or replace function public.goal_checkin_counts(p_organization_id uuid) returns table (user_id uuid, count bigint)
language sql stable set search_path = '' as $$
  select c.user_id, count(*) from public.organization_goal_checkins c
  where c.organization_id = p_organization_id and c.user_id is not null group by 1
$$;
select app.offer('public.goal_checkin_counts(uuid)', 'authenticated');
