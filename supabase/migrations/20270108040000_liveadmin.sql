-- What two administrators change at once, and what a deleted check-in leaves behind.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function note_set_password(uuid,uuid);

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

create or replace function app.forget_checkin() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_last public.organization_goal_checkins;
begin
  select * into v_last from public.organization_goal_checkins where goal_id = old.goal_id order by created_at desc, id limit 1;
  update public.organization_goals g set last_checkin_at = v_last.created_at, confidence = v_last.confidence,
    -- What was entered by hand since then stays, and so does the average of key results.
    progress = case when g.progress = old.progress_snapshot
      and not exists (select from public.organization_goals k where k.parent_goal_id = g.id)
      then coalesce(v_last.progress_snapshot, g.progress) else g.progress end
  where g.id = old.goal_id and g.last_checkin_at = old.created_at;
  return null;
end $$;

create or replace function app.renew_goal_templates() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.seed_goal_templates(id) from public.organizations o
  where id in (select organization_id from gone)
    and not exists (select from public.organization_goal_templates where organization_id = o.id);
  return null;
end $$;

create or replace function public.wardel_ai_usage(p_since timestamptz, p_zone text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v_step constant text := case when p_since > now() - interval '2 days' then 'hour' else 'day' end;
begin
  perform app.require_super_admin();
  return (
    with calls as materialized (
      select app_key, model, status, date_trunc(v_step, created_at at time zone p_zone) as slot,
        count(*) as calls, sum(input_tokens) as input_tokens, sum(output_tokens) as output_tokens, sum(cost_usd) as cost
      from public.ai_calls where created_at >= p_since group by 1, 2, 3, 4
    )
    select jsonb_build_object(
      'calls', coalesce(sum(calls), 0),
      'failed', coalesce(sum(calls) filter (where status = 'error'), 0),
      'inputTokens', coalesce(sum(input_tokens), 0),
      'outputTokens', coalesce(sum(output_tokens), 0),
      'cost', coalesce(sum(cost), 0),
      'people', (select count(distinct user_id) from public.ai_calls where created_at >= p_since),
      'waits', (select percentile_cont('{0.5,0.95}'::float[]) within group (order by latency_ms) from public.ai_calls where created_at >= p_since),
      'apps', (select coalesce(jsonb_agg(a), '[]') from (
        select app_key as name, sum(calls) as calls, sum(cost) as cost from calls group by 1 order by 2 desc) a),
      'models', (select coalesce(jsonb_agg(m), '[]') from (
        select model as name, sum(calls) as calls, sum(cost) as cost from calls group by 1 order by 2 desc) m),
      -- Hours and days without a call, too, or a chart would draw a line over them.
      'times', (select coalesce(jsonb_agg(t), '[]') from (
        select to_char(slot, case v_step when 'hour' then 'HH24:MI' else 'YYYY-MM-DD' end) as name, coalesce(sum(calls), 0) as calls,
          coalesce(sum(calls) filter (where status = 'error'), 0) as failed, coalesce(sum(cost), 0) as cost
        from generate_series(date_trunc(v_step, p_since at time zone p_zone), now() at time zone p_zone, ('1 ' || v_step)::interval) slot
        left join calls using (slot) group by slot order by slot) t)
    ) from calls
  );
end $$;

select app.offer('public.wardel_ai_usage(timestamp with time zone,text)', 'authenticated');

create or replace function app.log_admin(
  p_event text, p_entity_type text default null, p_entity_id text default null, p_metadata jsonb default null
) returns void language sql security definer set search_path = '' as $$
  insert into public.admin_audit_log (user_id, event_type, entity_type, entity_id, metadata, ip_address)
  values (auth.uid(), p_event, p_entity_type, p_entity_id, p_metadata, app.caller_address())
$$;

create or replace function app.caller_address() returns text language sql stable set search_path = '' as $$
  select coalesce(h ->> 'cf-connecting-ip', nullif(trim(regexp_replace(h ->> 'x-forwarded-for', '.*,', '')), ''))
  from (values (nullif(current_setting('request.headers', true), '')::jsonb)) r (h)
$$;

create or replace function public.check_mail(p_to text, p_event text default null) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_strip_nulls(jsonb_build_object(
    'refused', case
      when exists (
        select from jsonb_array_elements(app.list(app.mail_settings() -> 'notifEvents')) e
        where e ->> 'id' = p_event and e -> 'enabled' = 'false') then 'switched_off'
      -- Whoever may edit that list could otherwise take over an account unseen.
      when p_event is distinct from 'password_set' and app.is_blocked(p_to) then 'blocked' end,
    'fromName', nullif(trim(app.mail_settings() ->> 'senderName'), ''),
    'replyTo', nullif(trim(app.mail_settings() ->> 'replyTo'), '')))
$$;

select app.offer('public.check_mail(text,text)', 'service_role');

create or replace function public.note_set_password(p_admin_id uuid, p_user_id uuid, p_address text default null) returns void
language sql security definer set search_path = '' as $$
  insert into public.admin_audit_log (user_id, event_type, entity_type, entity_id, ip_address)
  values (p_admin_id, 'password_set', 'user', p_user_id::text, p_address)
$$;

select app.offer('public.note_set_password(uuid,uuid,text)', 'service_role');

create or replace function public.save_app_setting(p_key text, p_proposal jsonb, p_change jsonb) returns void
language sql set search_path = '' as $$
  insert into public.app_settings as s (key, value) values (p_key, p_proposal || p_change)
  on conflict (key) do update set value = s.value || p_change, updated_at = now(), updated_by = auth.uid()
$$;

select app.offer('public.save_app_setting(text,jsonb,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger forget after delete on public.organization_goal_checkins
  for each row execute function app.forget_checkin();
create trigger renew after delete on public.organization_goal_templates referencing old table as gone
  for each statement execute function app.renew_goal_templates();
