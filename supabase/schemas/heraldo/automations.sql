-- What lets readers into an automation. A series of mails keeps it in its settings, since its type is always the same.
create or replace function app.heraldo_trigger_of(p_automation public.heraldo_automations) returns text
language sql immutable set search_path = '' as $$
  select case when p_automation.trigger_config ->> 'category' = 'drip' then coalesce(p_automation.trigger_config ->> 'trigger', 'subscriber')
    else case p_automation.trigger_type when 'form_submit' then 'form' when 'subscriber_added' then 'subscriber' when 'tag_added' then 'tag'
      when 'custom_event' then 'event' when 'segment_entry' then 'segment' else 'manual' end end
$$;

-- Which tag, event, segment, form or audience it waits for; any without one.
create or replace function app.heraldo_awaited(p_automation public.heraldo_automations) returns text
language sql immutable set search_path = '' as $$
  select nullif(trim(p_automation.trigger_config ->> case app.heraldo_trigger_of(p_automation)
    when 'form' then 'form_id' when 'subscriber' then 'audience_id' when 'segment' then 'segment_id'
    when 'tag' then 'tag' when 'event' then 'event' end), '')
$$;

-- What a step asks for. Those of a series keep it under "data", the others under "config".
create or replace function app.heraldo_asked(p_step jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select case when jsonb_typeof(p_step -> 'config') = 'object' then p_step -> 'config'
    when jsonb_typeof(p_step -> 'data') = 'object' then p_step -> 'data' else '{}' end
$$;

-- Why an automation can't run, step by step. What concerns all of it stands under no step.
create or replace function app.heraldo_automation_gaps(p_automation public.heraldo_automations) returns table (step text, gap text)
language sql stable security definer set search_path = '' as $$
  with step as (
    select n ->> 'id' as id, n ->> 'type' as type, coalesce(asked ->> 'test', n ->> 'kind') as does, nullif(trim(asked ->> 'value'), '') as value, asked, place
    from jsonb_array_elements(p_automation.nodes) with ordinality s (n, place), app.heraldo_asked(n) asked
  ), whole as (
    select case
      when p_automation.nodes = '[]' then 'Add a step first.'
      when app.heraldo_trigger_of(p_automation) in ('tag', 'event', 'segment') and app.heraldo_awaited(p_automation) is null
        then format('Choose the %s that lets readers in.', app.heraldo_trigger_of(p_automation))
      when app.heraldo_trigger_of(p_automation) = 'segment' then (
        select case when count(*) = 0 then 'The segment that lets readers in no longer exists.'
          else max(app.filter_gap('public.heraldo_subscribers', conditions)) end
        from public.heraldo_segments where workspace_id = p_automation.workspace_id and id::text = app.heraldo_awaited(p_automation))
      when app.heraldo_trigger_of(p_automation) = 'subscriber' and app.heraldo_awaited(p_automation) is not null and not exists (
        select from public.heraldo_audiences where workspace_id = p_automation.workspace_id and id::text = app.heraldo_awaited(p_automation))
        then 'The audience that lets readers in no longer exists.'
      when app.heraldo_trigger_of(p_automation) = 'form' and app.heraldo_awaited(p_automation) is not null and not exists (
        select from public.heraldo_forms where workspace_id = p_automation.workspace_id and id::text = app.heraldo_awaited(p_automation))
        then 'The form that lets readers in no longer exists.'
      when p_automation.trigger_config ->> 'exit_condition' = 'goal' and coalesce(p_automation.trigger_config ->> 'goal', '') = ''
        then 'Choose the event that is its goal.'
      when p_automation.trigger_config ->> 'exit_condition' = 'tag_removed'
        and coalesce(nullif(p_automation.trigger_config ->> 'exit_tag', ''), p_automation.trigger_config ->> 'tag', '') = ''
        then 'Choose the tag whose removal ends it.'
      when exists (select from step where type = 'email') and not exists (select from public.heraldo_settings
        where workspace_id = p_automation.workspace_id and app.heraldo_company(workspace_id) is not null and trim(company_address) <> '')
        then 'Every newsletter must say who writes, and from where. Add your company and its postal address in the settings.'
    end as gap
  )
  select null, gap from whole where gap is not null
  union all
  select id, gap from (
    select id, place, case
      when type = 'email' then (
        select case when c.id is null then 'Write this email first.' when trim(coalesce(c.subject, '')) = '' then 'This email has no subject line yet.'
          when jsonb_array_length(app.list(c.content -> 'blocks')) = 0 then 'This email is empty.' end
        from (values (1)) one left join public.heraldo_campaigns c
          on c.id::text = asked ->> 'campaign_id' and c.workspace_id = p_automation.workspace_id and c.is_automatic)
      when type = 'delay' then case when coalesce(asked ->> 'delay_value', '') !~ '^0*[1-9]\d{0,3}$'
        or coalesce(nullif(asked ->> 'delay_unit', ''), 'days') not in ('minutes', 'hours', 'days', 'weeks') then 'Say how long to wait.' end
      when type = 'condition' then case
        when does is null or does not in ('opened', 'clicked', 'tag', 'event', 'segment') then 'Choose what is tested.'
        when does in ('tag', 'event', 'segment') and value is null then format('Choose the %s that is tested.', does)
        when does = 'segment' and not exists (select from public.heraldo_segments where workspace_id = p_automation.workspace_id and id::text = value)
          then 'The segment that is tested no longer exists.' end
      when type = 'action' then case
        when does is null or does not in ('add_tag', 'remove_tag', 'set_stage', 'add_to_audience') then 'Choose what is done.'
        when value is null then 'Say which one.'
        when does = 'add_to_audience' and not exists (select from public.heraldo_audiences where workspace_id = p_automation.workspace_id and id::text = value)
          then 'The audience no longer exists.' end
      else format('Nothing here does “%s”.', type)
    end as gap from step
  ) s where gap is not null
$$;

create or replace function public.heraldo_check_automation(p_id uuid) returns table (step text, gap text)
language sql stable security definer set search_path = '' as $$
  select g.* from public.heraldo_automations a, app.heraldo_automation_gaps(a) g where a.id = p_id and a.workspace_id = any (app.my_workspaces())
$$;
select app.offer('public.heraldo_check_automation(uuid)', 'authenticated');

-- People draw automations; their figures are counted here, and none with a gap runs.
create or replace function app.heraldo_guard_automation() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_gap text;
begin
  -- The canvas finds a step by its id.
  select coalesce(jsonb_agg(case when coalesce(n ->> 'id', '') = '' then n || jsonb_build_object('id', 'step-' || gen_random_uuid()) else n end order by place), '[]')
  into new.nodes from jsonb_array_elements(new.nodes) with ordinality s (n, place) where jsonb_typeof(n) = 'object';
  if (select count(distinct n ->> 'id') < count(*) from jsonb_array_elements(new.nodes) n) then
    raise exception 'Two steps have the same id.' using errcode = '22023';
  end if;
  if tg_op = 'INSERT' then
    new.status := 'draft';
    new.stats := '{"total_entries": 0, "active_contacts": 0, "completed": 0, "conversion_rate": 0}';
    return new;
  end if;
  new.workspace_id := old.workspace_id;
  new.stats := old.stats;
  if new.status = 'active' and (new.status, new.nodes, new.trigger_type, new.trigger_config)
    is distinct from (old.status, old.nodes, old.trigger_type, old.trigger_config) and not app.is_quiet() then
    select gap into v_gap from app.heraldo_automation_gaps(new) order by step nulls first limit 1;
    if v_gap is not null then
      raise exception '%', v_gap || case when old.status = 'active' then ' Pause the automation to save it unfinished.' else '' end using errcode = 'PT409';
    end if;
  end if;
  return new;
end $$;

-- Readers whose step was taken away go on with the next one that is left.
create or replace function app.heraldo_follow_automation() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.nodes <> old.nodes then
    with before as (
      select n ->> 'id' as id, place from jsonb_array_elements(old.nodes) with ordinality s (n, place)
    ), gone as (
      select id, (
        select next.id from before next where next.place > before.place and new.nodes @> jsonb_build_array(jsonb_build_object('id', next.id))
        order by next.place limit 1
      ) as next
      from before where not new.nodes @> jsonb_build_array(jsonb_build_object('id', id))
    )
    update public.heraldo_automation_contacts c set
      step = coalesce(next, step), status = case when next is null then 'completed' else 'active' end, completed_at = case when next is null then now() end,
      woken = null, tries = 0, due_at = now()
    from gone where c.automation_id = new.id and c.step = gone.id and c.status in ('active', 'waiting');
  end if;
  if new.status = 'active' then
    -- Whoever is in the segment already doesn't enter it.
    if old.status <> 'active' or new.trigger_config <> old.trigger_config then perform app.heraldo_watch(new, false); end if;
    perform app.heraldo_wake(new.id, now());
  end if;
  return null;
end $$;

-- Another condition mails nobody: whoever it lets into a segment is there from now on, as if they had always been. Those
-- who came in by the former one, and whom no automation has noticed yet, still count as new.
create or replace function app.heraldo_follow_segment() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  -- Before the change, the table still has the former conditions.
  perform app.heraldo_watch(a, tg_when = 'BEFORE') from public.heraldo_automations a
  where workspace_id = new.workspace_id and status = 'active' and app.heraldo_awaited(a) = new.id::text;
  return new;
end $$;

-- A running automation would go silent without the segment, audience or form that it waits for or asks about, and a
-- campaign that can still go out would reach everybody. What went out lets go of them, and keeps their name.
create or replace function app.heraldo_keep_used() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_name text;
begin
  select name into v_name from public.heraldo_automations a
  where workspace_id = old.workspace_id and status = 'active' and (app.heraldo_awaited(a) = old.id::text or strpos(nodes::text, old.id::text) > 0) limit 1;
  if found then raise exception 'The automation “%” needs this. Change or pause it first.', v_name using errcode = 'PT409'; end if;
  if tg_table_name = 'heraldo_forms' then return old; end if;
  select name into v_name from public.heraldo_campaigns
  where old.id in (segment_id, audience_id) and status not in ('sent', 'archived') order by updated_at desc limit 1;
  if found then
    raise exception 'The campaign “%” can still go out to these readers. Archive it, or choose others there.', v_name using errcode = 'PT409';
  end if;
  update public.heraldo_campaigns set former_target = old.name, segment_id = null, audience_id = null where old.id in (segment_id, audience_id);
  return old;
end $$;

create or replace function app.heraldo_wake(p_automation_id uuid, p_at timestamptz) returns void language sql security definer set search_path = '' as $$
  select app.wake_work('heraldo-automation', p_at, jsonb_build_object('automation_id', p_automation_id, 'lane', p_automation_id))
$$;

-- ---------------------------------------------------------------- who comes in, and who leaves

-- Lets readers in who can be written to. Nobody is in one automation twice at a time, and automations that set each
-- other off come to rest.
create or replace function app.heraldo_enter(p_automation public.heraldo_automations, p_ids uuid[]) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_round constant int := coalesce(nullif(current_setting('app.round', true), '')::int + 1, 0);
  v_entered uuid[];
begin
  if v_round > 5 then return 0; end if;
  with entered as (
    insert into public.heraldo_automation_contacts (workspace_id, automation_id, subscriber_id, round)
    select r.workspace_id, p_automation.id, r.id, v_round from public.heraldo_subscribers r
    where r.id = any (p_ids) and r.workspace_id = p_automation.workspace_id and r.unsubscribed_at is null and r.bounce_type is distinct from 'hard'
    on conflict (automation_id, subscriber_id) where status in ('active', 'waiting') do nothing returning subscriber_id
  )
  select array_agg(subscriber_id) into v_entered from entered;
  if v_entered is null then return 0; end if;
  perform app.heraldo_wake(p_automation.id, now());
  perform app.heraldo_tell_readers(p_automation.workspace_id, '{automation.triggered}', v_entered, app.heraldo_named(p_automation));
  return array_length(v_entered, 1);
end $$;

create or replace function app.heraldo_named(p_automation public.heraldo_automations) returns jsonb language sql immutable set search_path = '' as $$
  select jsonb_build_object('automation', jsonb_build_object('id', p_automation.id, 'name', p_automation.name))
$$;

-- Starts what waits for something that happened to readers, unless they came in with a file.
create or replace function app.heraldo_start(p_workspace_id uuid, p_trigger text, p_what text, p_ids uuid[]) returns void
language sql security definer set search_path = '' as $$
  select app.heraldo_enter(a, p_ids) from public.heraldo_automations a
  where a.workspace_id = p_workspace_id and a.status = 'active' and app.heraldo_trigger_of(a) = p_trigger
    and (app.heraldo_awaited(a) is not distinct from p_what or p_trigger = 'form' and app.heraldo_awaited(a) is null)
    and not app.is_quiet()
$$;

-- Ends what readers are in: everything once they have left, and whatever this was the goal or the end of.
create or replace function app.heraldo_leave_for(p_workspace_id uuid, p_ids uuid[], p_reason text, p_what text default null) returns void
language sql security definer set search_path = '' as $$
  update public.heraldo_automation_contacts c set status = case p_reason when 'goal' then 'completed' else 'exited' end,
    completed_at = case p_reason when 'goal' then now() end
  from public.heraldo_automations a
  where a.id = c.automation_id and a.workspace_id = p_workspace_id and c.subscriber_id = any (p_ids) and c.status in ('active', 'waiting')
    and case p_reason when 'left' then true
      when 'goal' then a.trigger_config ->> 'exit_condition' = 'goal' and a.trigger_config ->> 'goal' = p_what
      else a.trigger_config ->> 'exit_condition' = 'tag_removed'
        and coalesce(nullif(a.trigger_config ->> 'exit_tag', ''), a.trigger_config ->> 'tag') = p_what end
$$;

-- Notices who is in the segment that an automation waits for, and lets those in who are new there.
create or replace function app.heraldo_watch(p_automation public.heraldo_automations, p_starts boolean, p_only uuid[] default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_filter jsonb;
  v_new uuid[];
begin
  if app.heraldo_trigger_of(p_automation) <> 'segment' then return; end if;
  select conditions into v_filter from public.heraldo_segments
  where workspace_id = p_automation.workspace_id and id::text = app.heraldo_awaited(p_automation);
  if v_filter is null or app.filter_gap('public.heraldo_subscribers', v_filter) is not null then return; end if;
  v_filter := to_jsonb(app.filter_sql('public.heraldo_subscribers', v_filter));
  -- Whoever has left it can enter it again.
  execute format('delete from app.heraldo_segment_members m using public.heraldo_subscribers r
    where m.automation_id = $1 and r.id = m.subscriber_id and ($2 is null or r.id = any ($2)) and not (%s)', v_filter #>> '{}') using p_automation.id, p_only;
  execute format('with added as (
      insert into app.heraldo_segment_members (automation_id, subscriber_id)
      select $1, r.id from public.heraldo_subscribers r
      where r.workspace_id = $2 and r.unsubscribed_at is null and ($3 is null or r.id = any ($3)) and (%s)
      on conflict do nothing returning subscriber_id
    ) select array_agg(subscriber_id) from added', v_filter #>> '{}') into v_new using p_automation.id, p_automation.workspace_id, p_only;
  if p_starts and v_new is not null then perform app.heraldo_enter(p_automation, v_new); end if;
end $$;

-- The same for all automations of a workspace and some of its readers. Whoever cleans up among these asks before, so that
-- nobody who came in by themselves is overlooked, and once more after it, starting nothing.
create or replace function app.heraldo_watch_readers(p_workspace_id uuid, p_ids uuid[], p_starts boolean) returns void
language sql security definer set search_path = '' as $$
  select app.heraldo_watch(a, p_starts, p_ids) from public.heraldo_automations a
  where a.workspace_id = p_workspace_id and a.status = 'active' and p_ids <> '{}'
$$;

-- Lets a whole audience in, as far as it has confirmed that it wants mail.
create or replace function public.heraldo_enroll_audience(p_automation_id uuid, p_audience_id uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare v_automation public.heraldo_automations;
begin
  select * into v_automation from public.heraldo_automations where id = p_automation_id and workspace_id = any (app.my_workspaces('editor'));
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  if v_automation.status <> 'active' then raise exception 'Switch the automation on first.' using errcode = 'PT409'; end if;
  return app.heraldo_enter(v_automation, array(
    select subscriber_id from public.heraldo_audience_subscribers
    where audience_id = p_audience_id and workspace_id = v_automation.workspace_id and confirmed_at is not null));
end $$;
select app.offer('public.heraldo_enroll_audience(uuid,uuid)', 'authenticated');

-- ---------------------------------------------------------------- from step to step

-- Up to a thousand who stand at the same step and whose time has come, with the steps as they are now.
create or replace function public.heraldo_take_contacts(p_automation_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_automation public.heraldo_automations;
  v_first public.heraldo_automation_contacts;
  v_standing jsonb;
begin
  select * into v_automation from public.heraldo_automations where id = p_automation_id and status = 'active';
  if not found then return null; end if;
  loop
    select * into v_first from public.heraldo_automation_contacts
    where automation_id = p_automation_id and status in ('active', 'waiting') and due_at <= now() order by due_at limit 1;
    if not found then return null; end if;
    with taken as (
      select c.id, c.step, c.tries, c.woken, c.subscriber_id from public.heraldo_automation_contacts c
      where automation_id = p_automation_id and status in ('active', 'waiting') and due_at <= now()
        and step is not distinct from v_first.step and woken is not distinct from v_first.woken order by due_at limit 1000
    ), held as (
      -- Whoever hasn't confirmed yet that they want mail stands still until they do.
      update public.heraldo_automation_contacts c set status = 'waiting', due_at = null
      from taken join public.heraldo_subscribers r on r.id = taken.subscriber_id
      where c.id = taken.id and taken.step is null and (
        exists (select from app.heraldo_unconfirmed u where u.subscriber_id = r.id)
        or exists (select from public.heraldo_audience_subscribers a where a.subscriber_id = r.id and a.confirmed_at is null and a.joined_at = r.created_at)
          and not exists (select from public.heraldo_audience_subscribers a where a.subscriber_id = r.id and a.confirmed_at is not null))
      returning c.id
    )
    select jsonb_agg(jsonb_build_object('id', id, 'step', step, 'tries', tries, 'woken', woken)) into v_standing
    from taken where id not in (select id from held);
    if v_standing is not null then return jsonb_build_object('nodes', v_automation.nodes, 'standing', v_standing); end if;
  end loop;
end $$;
select app.offer('public.heraldo_take_contacts(uuid)', 'service_role');

-- For whom of them a condition holds.
create or replace function public.heraldo_test_contacts(p_ids uuid[], p_test text, p_value text default null) returns uuid[]
language plpgsql stable security definer set search_path = '' as $$
declare
  v_filter text := 'false';
  v_ids uuid[];
begin
  if p_test = 'segment' then
    select app.filter_sql('public.heraldo_subscribers', conditions) into v_filter from public.heraldo_segments
    where id::text = p_value and workspace_id = (select workspace_id from public.heraldo_automation_contacts where id = p_ids[1]);
    if v_filter is null then raise exception 'The segment that is tested no longer exists.'; end if;
  end if;
  execute format($f$
    select coalesce(array_agg(c.id), '{}') from public.heraldo_automation_contacts c join public.heraldo_subscribers r on r.id = c.subscriber_id
    where c.id = any ($1) and case $2
      when 'tag' then $3 = any (r.tags)
      when 'event' then exists (select from public.heraldo_events e where e.subscriber_id = r.id and e.key = $3)
      when 'segment' then %s
      -- The last mail that they got here.
      else coalesce((
        select clicked_at is not null or $2 = 'opened' and opened_at is not null
        from public.heraldo_sends s where s.contact_id = c.id order by coalesce(sent_at, now()) desc limit 1), false) end $f$, v_filter)
    into v_ids using p_ids, p_test, p_value;
  return v_ids;
end $$;
select app.offer('public.heraldo_test_contacts(uuid[],text,text)', 'service_role');

-- Writes what a step did and where everyone stands next, together. Whoever stands elsewhere by now stays there.
create or replace function public.heraldo_settle_contacts(p_automation_id uuid, p_act jsonb, p_mailing jsonb, p_moves jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_automation public.heraldo_automations;
  v_move record;
  v_ids uuid[];
  v_round int;
  v_error text;
  v_ended uuid[];
  v_failed int := 0;
  v_count int := 0;
begin
  select * into v_automation from public.heraldo_automations where id = p_automation_id;
  if not found then return 0; end if;
  for v_move in
    select * from jsonb_to_recordset(p_moves) m (ids uuid[], stood_at text, state text, next text, due_at timestamptz, "end" text, error text)
  loop
    select array_agg(id), max(round) into v_ids, v_round from (
      select id, round from public.heraldo_automation_contacts
      where id = any (v_move.ids) and automation_id = p_automation_id and status in ('active', 'waiting')
        and coalesce(step, '') = coalesce(v_move.stood_at, '') and due_at <= now()
      order by id for update) c;
    continue when v_ids is null;
    v_count := v_count + array_length(v_ids, 1);
    v_error := null;
    if v_move.state = 'completed' then
      begin
        perform set_config('app.round', v_round::text, true);
        perform app.heraldo_act(v_automation.workspace_id, p_act, p_mailing, v_ids);
      exception when others then
        v_error := sqlerrm;
      end;
      perform set_config('app.round', '', true);
    end if;

    if v_error is not null then
      -- Done again later, for as long as an outage may last.
      with tried as (
        update public.heraldo_automation_contacts set status = case when tries < 7 then 'waiting' else 'failed' end, tries = tries + 1, error = v_error,
          due_at = now() + interval '1 minute' * power(3, tries), woken = null
        where id = any (v_ids) returning status
      )
      select v_failed + count(*) filter (where status = 'failed') into v_failed from tried;
      continue;
    end if;
    if v_move.state = 'retrying' and exists (select from public.heraldo_automation_contacts where id = any (v_ids) and tries = 0) then
      perform app.heraldo_notify(v_automation.workspace_id, 'automation_error', '%s can''t go on for now',
        format('“%s”: %s It is tried again by itself.', v_automation.name, v_move.error), null, array_length(v_ids, 1));
    end if;
    update public.heraldo_automation_contacts set
      step = coalesce(v_move.next, step), error = v_move.error, due_at = coalesce(v_move.due_at, now()), woken = case v_move.state when 'paused' then 'time' end,
      tries = case v_move.state when 'retrying' then tries + 1 else 0 end,
      status = coalesce(v_move."end", case when v_move.state in ('paused', 'retrying') then 'waiting' else 'active' end),
      completed_at = case when v_move."end" is not null then now() end
    where id = any (v_ids);
    if v_move."end" = 'failed' then v_failed := v_failed + array_length(v_ids, 1); v_error := v_move.error;
    elsif v_move."end" = 'completed' then v_ended := v_ended || v_ids; end if;
  end loop;

  if v_failed > 0 then
    perform app.heraldo_notify(v_automation.workspace_id, 'automation_error', format('“%s” stopped for %s', v_automation.name, v_failed || case v_failed when 1 then ' reader' else ' readers' end), v_error);
  end if;
  if v_ended is not null then
    perform app.heraldo_tell_readers(v_automation.workspace_id, '{automation.completed}',
      array(select subscriber_id from public.heraldo_automation_contacts where id = any (v_ended)), app.heraldo_named(v_automation));
    if not exists (select from public.heraldo_automation_contacts where automation_id = p_automation_id and status in ('active', 'waiting')) then
      perform app.heraldo_notify(v_automation.workspace_id, 'automation_completed', format('“%s”: everybody has come to its end', v_automation.name), null);
    end if;
  end if;
  return v_count;
end $$;
select app.offer('public.heraldo_settle_contacts(uuid,jsonb,jsonb,jsonb)', 'service_role');

-- What a step does for those who stand at it.
create or replace function app.heraldo_act(p_workspace_id uuid, p_act jsonb, p_mailing jsonb, p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_value constant text := p_act ->> 'value';
  v_readers uuid[] := array(select subscriber_id from public.heraldo_automation_contacts where id = any (p_ids));
  v_audience public.heraldo_audiences;
begin
  case p_act ->> 'does'
    when 'send_email' then perform app.heraldo_write_letters(p_workspace_id, (p_act ->> 'campaign_id')::uuid, p_mailing, p_ids);
    when 'add_tag' then update public.heraldo_subscribers set tags = tags || v_value where id = any (v_readers) and v_value <> all (tags);
    when 'remove_tag' then update public.heraldo_subscribers set tags = array_remove(tags, v_value) where id = any (v_readers) and v_value = any (tags);
    when 'set_stage' then update public.heraldo_subscribers set lifecycle_stage = v_value where id = any (v_readers) and lifecycle_stage <> v_value;
    when 'add_to_audience' then
      select * into strict v_audience from public.heraldo_audiences where id::text = v_value and workspace_id = p_workspace_id;
      perform app.heraldo_join(v_audience, v_readers);
    else null;
  end case;
end $$;

-- Puts a mail into the sender's queue for each of them whom it may reach. The same text is one mailing, however they come.
create or replace function app.heraldo_write_letters(p_workspace_id uuid, p_campaign_id uuid, p_mailing jsonb, p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_mailing constant uuid := md5(p_campaign_id || p_mailing::text)::uuid;
begin
  select * into strict v_campaign from public.heraldo_campaigns where id = p_campaign_id and workspace_id = p_workspace_id;
  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, from_name, from_email, reply_to, subject, html, footer, pictures)
  select v_mailing, v_campaign.workspace_id, 'heraldo', true, true, true, from_name, from_email, reply_to, subject, html, footer, pictures
  from jsonb_populate_record(null::public.mailings, p_mailing) on conflict (id) do nothing;
  execute format($f$
    with reached as (
      select r.id, r.email, c.id as contact_id from public.heraldo_automation_contacts c join public.heraldo_subscribers r on r.id = c.subscriber_id
      where c.id = any ($1) and %s and %s
    ), send as (
      insert into public.heraldo_sends (workspace_id, campaign_id, subscriber_id, email, contact_id)
      select $2, $3, id, email, contact_id from reached on conflict do nothing returning id, subscriber_id
    )
    insert into public.mail_letters (id, mailing_id, email, fields)
    select send.id, $4, reader.email, app.heraldo_fields(reader, $5)
    from send join public.heraldo_subscribers reader on reader.id = send.subscriber_id $f$, app.heraldo_reached_sql(v_campaign), app.heraldo_meant_sql(v_campaign))
    using p_ids, v_campaign.workspace_id, v_campaign.id, v_mailing, app.heraldo_rules_of(v_campaign);
  perform public.wake_mail();
end $$;

-- Has an automation looked after when the next of its readers is due; one that waits for a segment, every few minutes.
create or replace function public.heraldo_plan_automation(p_automation_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_automation public.heraldo_automations;
  v_next timestamptz;
begin
  perform app.heraldo_add_up(p_automation_id);
  select * into v_automation from public.heraldo_automations where id = p_automation_id and status = 'active';
  if not found then return; end if;
  select min(due_at) into v_next from public.heraldo_automation_contacts where automation_id = p_automation_id and status in ('active', 'waiting');
  if app.heraldo_trigger_of(v_automation) = 'segment' then v_next := least(v_next, now() + interval '5 minutes'); end if;
  if v_next is not null then perform app.heraldo_wake(p_automation_id, greatest(v_next, now())); end if;
end $$;
select app.offer('public.heraldo_plan_automation(uuid)', 'service_role');

create or replace function public.heraldo_watch_automation(p_automation_id uuid) returns void
language sql security definer set search_path = '' as $$
  select app.heraldo_watch(a, true) from public.heraldo_automations a where id = p_automation_id and status = 'active'
$$;
select app.offer('public.heraldo_watch_automation(uuid)', 'service_role');

-- ---------------------------------------------------------------- figures

-- Keeps the totals of automations with every change of their contacts.
create or replace function app.heraldo_count_contacts() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.heraldo_add_to_stats(automation_id, count(*), count(*), 0) from after group by automation_id;
  elsif tg_op = 'DELETE' then
    perform app.heraldo_add_to_stats(automation_id, 0, -count(*), 0) from before where status in ('active', 'waiting') group by automation_id;
  else
    perform app.heraldo_add_to_stats(automation_id, 0, sum(inside), sum(completed)) from (
      select automation_id, (status in ('active', 'waiting'))::int as inside, (status = 'completed')::int as completed from after
      union all
      select automation_id, -(status in ('active', 'waiting'))::int, -(status = 'completed')::int from before
    ) change group by automation_id having (sum(inside), sum(completed)) <> (0, 0);
  end if;
  return null;
end $$;

-- A reader who joins comes into several automations at once, and another one too: nobody waits here for anybody else. What
-- can't be added now is added by whoever comes next, or by the work that is planned for it.
create or replace function app.heraldo_add_to_stats(p_automation_id uuid, p_entries bigint, p_inside bigint, p_completed bigint) returns void
language plpgsql security definer set search_path = '' as $$
begin
  insert into app.heraldo_contact_changes (automation_id, entries, inside, completed)
  select id, p_entries, p_inside, p_completed from public.heraldo_automations where id = p_automation_id;
  if found and not app.heraldo_add_up(p_automation_id) then perform app.heraldo_wake(p_automation_id, now() + interval '10 seconds'); end if;
end $$;

-- Adds what changed to the totals of an automation, unless somebody else is at it.
create or replace function app.heraldo_add_up(p_automation_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.heraldo_automations where id = p_automation_id for no key update skip locked;
  if not found then return false; end if;
  with change as (
    delete from app.heraldo_contact_changes where automation_id = p_automation_id returning entries, inside, completed
  ), total as (
    select (stats ->> 'total_entries')::int + sum(c.entries) as entries, (stats ->> 'active_contacts')::int + sum(c.inside) as inside,
      (stats ->> 'completed')::int + sum(c.completed) as done
    from public.heraldo_automations, change c where id = p_automation_id group by stats
  )
  update public.heraldo_automations set stats = jsonb_build_object('total_entries', entries, 'active_contacts', greatest(inside, 0),
    'completed', done, 'conversion_rate', case when entries > 0 then round(done * 100.0 / entries, 1) else 0 end)
  from total where id = p_automation_id;
  return true;
end $$;

-- How many stand at each step of an automation, and what keeps them there against its will.
create or replace function public.heraldo_step_counts(p_automation_id uuid) returns table (step text, active int, waiting int, trouble text)
language sql stable set search_path = '' as $$
  select step, (count(*) filter (where status = 'active'))::int, (count(*) filter (where status = 'waiting'))::int, max(error)
  from public.heraldo_automation_contacts where automation_id = p_automation_id and status in ('active', 'waiting') group by step
$$;
select app.offer('public.heraldo_step_counts(uuid)', 'authenticated');

-- What became of the readers of each automation, counted whole.
create or replace function public.heraldo_automation_outcomes(p_workspace_id uuid)
returns table (automation_id uuid, entries int, active_now int, completed int, failed int, hours_to_complete numeric)
language sql stable set search_path = '' as $$
  select automation_id, count(*)::int, (count(*) filter (where status in ('active', 'waiting')))::int, (count(*) filter (where status = 'completed'))::int,
    (count(*) filter (where status in ('failed', 'exited')))::int,
    round((avg(extract(epoch from completed_at - entered_at) / 3600) filter (where status = 'completed' and completed_at is not null))::numeric, 1)
  from public.heraldo_automation_contacts where workspace_id = p_workspace_id group by automation_id
$$;
select app.offer('public.heraldo_automation_outcomes(uuid)', 'authenticated');

-- A deploy of a stored template, counted by the database so that two at once are two.
create or replace function public.heraldo_use_automation_template(p_id uuid) returns void language sql set search_path = '' as $$
  update public.heraldo_automation_templates set use_count = use_count + 1 where id = p_id
$$;
select app.offer('public.heraldo_use_automation_template(uuid)', 'authenticated');
