create or replace function app.dealwright_start_run(
  p_deal public.dealwright_deals, p_kind text, p_rule_id text, p_name text, p_flow jsonb, p_author_id uuid
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_round constant int := app.rule_round();
begin
  if v_round is null then return null; end if;
  insert into public.dealwright_runs (workspace_id, deal_id, kind, rule_id, name, flow, author_id, round, chain_id, outcome)
  values (p_deal.workspace_id, p_deal.id, p_kind, p_rule_id, coalesce(p_name, ''), p_flow, p_author_id, v_round, app.rule_chain(), p_deal.outcome)
  on conflict (chain_id, rule_id, deal_id) do nothing returning id into v_id;
  if v_id is not null then perform app.dealwright_wake_run(v_id, p_deal.id, now()); end if;
  return v_id;
end $$;

create or replace function app.dealwright_wake_run(p_run_id uuid, p_deal_id uuid, p_at timestamptz) returns void
language sql security definer set search_path = '' as $$
  select public.schedule_work('dealwright-run', jsonb_build_object('run_id', p_run_id, 'lane', p_deal_id), p_at, null)
$$;

-- Whoever writes a rule, or changes it, answers for its mails.
create or replace function app.dealwright_signed_rules(p_rules jsonb, p_former jsonb) returns jsonb language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(
    case when jsonb_typeof(rule) <> 'object' then rule
    else coalesce(
      (select former from jsonb_array_elements(app.list(p_former)) former
        where jsonb_typeof(former) = 'object' and former - 'written_by' = rule - 'written_by' limit 1),
      rule || jsonb_build_object('written_by', auth.uid())) end order by n), '[]')
  from jsonb_array_elements(app.list(p_rules)) with ordinality r (rule, n)
$$;

create or replace function app.dealwright_sign_rules() returns trigger language plpgsql set search_path = '' as $$
begin
  -- Under another name, nobody had signed them.
  new.value := app.dealwright_signed_rules(new.value, case when tg_op = 'UPDATE' and old.key = new.key then old.value end);
  return new;
end $$;

-- Rules that were switched off or deleted end what they began.
create or replace function app.dealwright_end_rules() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.dealwright_runs set status = 'ended'
  where workspace_id = old.workspace_id and kind = 'rule' and status = 'active' and rule_id in (
    select r ->> 'id' from jsonb_array_elements(app.list(old.value)) r
    except select r ->> 'id' from jsonb_array_elements(case when tg_op = 'UPDATE' then app.list(new.value) else '[]' end) r
    where r -> 'enabled' = 'true');
  return null;
end $$;

-- Conditions of rules name a stage as people do. With its new name they go on, unless another stage has the old one.
create or replace function app.dealwright_rename_in_rules() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  -- As the database writes it, whatever the order in which it came.
  v_asked constant text := '"field": "stage", "value": ';
begin
  if exists (select from public.dealwright_stages where workspace_id = new.workspace_id and name = old.name) then return null; end if;
  update public.dealwright_settings
  set value = replace(value::text, v_asked || to_jsonb(old.name), v_asked || to_jsonb(new.name))::jsonb
  where workspace_id = new.workspace_id and key = 'automations' and strpos(value::text, v_asked || to_jsonb(old.name)) > 0;
  return null;
end $$;

-- The workspace's rules for something that happened to a deal, each in the name of whoever wrote it. Of older ones
-- nobody knows who did: they act, but mail in nobody's name.
create or replace function app.dealwright_start_rules(p_deal public.dealwright_deals, p_trigger text) returns void
language sql security definer set search_path = '' as $$
  select app.dealwright_start_run(p_deal, 'rule', r ->> 'id', r ->> 'name', r, (select id from auth.users where id::text = r ->> 'written_by'))
  from public.dealwright_settings s, jsonb_array_elements(app.list(s.value)) r
  where s.workspace_id = p_deal.workspace_id and s.key = 'automations' and r ->> 'trigger' = p_trigger and r -> 'enabled' = 'true'
$$;

-- What a stage begins with each deal that enters it, in the name of whoever wrote its mails. A deal that is dragged
-- to and fro doesn't get them twice.
create or replace function app.dealwright_start_triggers(p_deal public.dealwright_deals) returns void
language sql security definer set search_path = '' as $$
  select app.dealwright_start_run(p_deal, case t.trigger_type when 'email_sequence' then 'sequence' else 'rule' end, t.id::text,
    coalesce(t.sequence_config ->> 'name', 'Stage e-mails'), t.sequence_config, t.created_by)
  from public.dealwright_stage_triggers t
  where t.stage_id = p_deal.stage_id and t.workspace_id = p_deal.workspace_id and t.is_active and t.trigger_type in ('email_sequence', 'action')
    and not exists (select from public.dealwright_runs where deal_id = p_deal.id and rule_id = t.id::text and status = 'active')
$$;

-- Whoever changes the mails of a stage answers for them: nobody's name stands below a colleague's words.
create or replace function app.dealwright_own_words() returns trigger language plpgsql set search_path = '' as $$
begin
  if (new.sequence_config, new.stage_id, new.trigger_type) <> (old.sequence_config, old.stage_id, old.trigger_type)
    or new.is_active and not old.is_active then new.created_by := auth.uid(); end if;
  return new;
end $$;

-- A series of mails to the deal's contact, in the name of whoever starts it.
create or replace function public.dealwright_start_sequence(p_deal_id uuid, p_sequence jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_deal public.dealwright_deals;
begin
  select * into v_deal from public.dealwright_deals where id = p_deal_id and deleted_at is null for update;
  perform app.dealwright_require(v_deal.workspace_id, 'editor');
  if v_deal.outcome <> 'open' then
    raise exception 'This deal is closed.' using errcode = 'PT422';
  elsif coalesce(v_deal.contact_email, '') !~ '^[^\s@]+@[^\s@]+$' then
    raise exception 'This deal’s contact has no e-mail address yet.' using errcode = 'PT422';
  elsif exists (select from public.dealwright_runs where deal_id = p_deal_id and kind = 'sequence' and status = 'active') then
    raise exception 'This deal already gets a series of e-mails.' using errcode = 'PT409';
  end if;
  return app.dealwright_start_run(v_deal, 'sequence', p_sequence ->> 'id', p_sequence ->> 'name', p_sequence, auth.uid());
end $$;
select app.offer('public.dealwright_start_sequence(uuid,jsonb)', 'authenticated');

create or replace function public.dealwright_stop_sequence(p_deal_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_require((select workspace_id from public.dealwright_deals where id = p_deal_id), 'editor');
  perform app.dealwright_end_runs(p_deal_id, 'sequence');
end $$;
select app.offer('public.dealwright_stop_sequence(uuid)', 'authenticated');

create or replace function app.dealwright_end_runs(p_deal_id uuid, p_kind text) returns void
language sql security definer set search_path = '' as $$
  update public.dealwright_runs set status = 'ended'
  where deal_id = p_deal_id and status = 'active' and (p_kind is null or kind = p_kind)
$$;

-- Writes what a step did and where its deal stands next, together. A deal that stands elsewhere by now stays there.
create or replace function public.dealwright_settle_run(p_run_id uuid, p_stood_at text, p_act jsonb, p_move jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.dealwright_runs;
  v_deal public.dealwright_deals;
  v_value constant text := p_act ->> 'value';
  v_error text := p_move ->> 'error';
  v_due timestamptz := coalesce((p_move ->> 'due_at')::timestamptz, now());
begin
  select * into v_run from public.dealwright_runs
  where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into v_deal from public.dealwright_deals where id = v_run.deal_id for update;
  if v_deal.deleted_at is not null then
    update public.dealwright_runs set status = 'ended' where id = p_run_id;
    return;
  end if;
  perform app.follow_rule(v_run.chain_id, v_run.round, v_run.name);
  begin
    case p_act ->> 'type'
      when 'change_label' then
        update public.dealwright_deals set labels = array_remove(labels, v_value) || v_value where id = v_deal.id and v_value <> '';
      when 'change_priority' then
        update public.dealwright_deals set priority = v_value where id = v_deal.id;
      when 'move_to_stage' then
        update public.dealwright_deals set stage_id = v_value::uuid where id = v_deal.id and stage_id <> v_value::uuid;
      when 'log_activity' then
        insert into public.dealwright_activities (workspace_id, deal_id, type, title, completed_at, created_by)
        values (v_deal.workspace_id, v_deal.id, 'note', v_value, now(), null);
      when 'send_notification' then
        perform app.dealwright_notify(v_deal.id, 'rule', app.first_here(v_deal.workspace_id, v_deal.owner_id, v_run.author_id), v_value);
      when 'send_email' then
        perform app.dealwright_write_mail(v_deal, v_run.author_id, v_deal.contact_email, p_act -> 'mail', v_run.name);
      else null;
    end case;
  exception
    when sqlstate 'PT429' then
      -- Too many letters for now: this step is done later.
      p_move := jsonb_build_object('next', coalesce(p_act ->> 'step', v_run.step), 'state', 'paused');
      v_due := now() + interval '1 hour';
    when others then
      v_error := sqlerrm;
  end;
  perform app.follow_rule();

  update public.dealwright_runs set
    step = p_move ->> 'next', woken = case p_move ->> 'state' when 'paused' then 'time' end, due_at = v_due, error = v_error,
    tries = case when p_move ->> 'state' = 'retrying' then tries + 1 else 0 end,
    status = case when v_error is not null and p_move ->> 'state' <> 'retrying' then 'failed'
      when p_move ->> 'next' is null then 'completed' else status end
  where id = p_run_id and status = 'active' returning * into v_run;
  if v_run.status = 'active' and v_due > now() then
    perform app.dealwright_wake_run(v_run.id, v_run.deal_id, v_due);
  elsif v_run.status = 'failed' then
    -- Its author may have left, or never been known.
    perform app.dealwright_notify(v_deal.id, 'failed', app.first_here(v_deal.workspace_id, v_run.author_id, v_deal.owner_id),
      format('“%s” stopped', v_run.name), v_error);
  end if;
end $$;
select app.offer('public.dealwright_settle_run(uuid,text,jsonb,jsonb)', 'service_role');

create or replace function app.dealwright_fail_run(p_run_id uuid, p_reason text) returns void language sql security definer set search_path = '' as $$
  select public.dealwright_settle_run(id, coalesce(step, ''), '{}', jsonb_build_object('state', 'failed', 'error', p_reason)) from public.dealwright_runs where id = p_run_id
$$;

-- Reminds owners of deals that went quiet, and of those that close soon or should have. Each day is looked at once, so
-- nobody is told twice, nor of what was so before a reminder was switched on.
create or replace function app.dealwright_remind(p_workspace_id uuid, p_since date) returns void
language sql security definer set search_path = '' as $$
  with today as (
    select app.dealwright_day(p_workspace_id) as day
  ), reminder as (
    -- Whole days of a sensible number: one that can't be read would end every later day's work.
    select r ->> 'type' as type, coalesce(substring(r ->> 'inactivityDays' from '^\d{1,4}')::int, 7) as quiet_days,
      coalesce(substring(r ->> 'closeDateDays' from '^\d{1,4}')::int, 0) * case r ->> 'closeDateDirection' when 'after' then 1 else -1 end as shift,
      coalesce(nullif(r ->> 'notificationMessage', ''), r ->> 'name', 'Look at this deal') as message
    from jsonb_array_elements(coalesce(
      (select app.list(value) from public.dealwright_settings where workspace_id = p_workspace_id and key = 'smartReminders'),
      app.setting_defaults() #> '{dealwright,smartReminders}')) r
    where r -> 'enabled' = 'true' and r ->> 'type' in ('inactivity', 'close_date')
  ), deal as (
    select d.*, app.dealwright_day(p_workspace_id, greatest(d.created_at, (
      select max(coalesce(a.completed_at, a.scheduled_at)) from public.dealwright_activities a
      where a.deal_id = d.id and a.workspace_id = d.workspace_id and a.type <> 'stage_change' and a.deleted_at is null))) as last_day
    from public.dealwright_deals d
    where d.workspace_id = p_workspace_id and d.outcome = 'open' and d.deleted_at is null and d.owner_id is not null
  )
  select app.dealwright_notify(deal.id, 'reminder', deal.owner_id, reminder.message)
  from deal cross join reminder cross join today
  where case reminder.type when 'inactivity' then deal.last_day + reminder.quiet_days else deal.expected_close_date + reminder.shift end
    between p_since + 1 and today.day
$$;

-- How often each rule has run. The page shows the newest runs themselves.
create or replace function public.dealwright_rule_counts(p_workspace_id uuid) returns table (rule_id text, runs bigint)
language sql stable set search_path = '' as $$
  select r.rule_id, count(*) from public.dealwright_runs r where r.workspace_id = p_workspace_id and r.kind = 'rule' group by r.rule_id
$$;
select app.offer('public.dealwright_rule_counts(uuid)', 'authenticated');

-- What a deal is worth in the currency that a rule compares it in; null where no rate is known.
create or replace function public.dealwright_worth(p_deal_id uuid, p_currency text) returns numeric
language sql stable security definer set search_path = '' as $$
  select value * app.dealwright_rate(workspace_id, currency, p_currency, current_date) from public.dealwright_deals where id = p_deal_id
$$;
select app.offer('public.dealwright_worth(uuid,text)', 'service_role');
