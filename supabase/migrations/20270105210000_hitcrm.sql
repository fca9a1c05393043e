-- "NaN" and "Infinity" are numbers too, and every sum they are part of is lost.
select app.keep_amounts_finite('public.dealwright_deals');
select app.keep_amounts_finite('public.dealwright_exchange_rates');
select app.keep_amounts_finite('public.dealwright_sources');

-- Deals and contacts are hidden, and go for good a day later. Nobody skips that day.
revoke delete on public.dealwright_deals, public.dealwright_contacts from authenticated;

-- A file under a colleague's name isn't exchanged for another one.
revoke update on public.dealwright_deal_attachments from authenticated;

-- An answer outlives the comment that it answers.
alter table public.dealwright_deal_comments drop constraint dealwright_deal_comments_parent_id_fkey,
  add foreign key (parent_id) references public.dealwright_deal_comments (id) on delete set null;

-- Whoever left the workspace no longer reads what happened there.
create policy of_members on public.dealwright_notifications as restrictive to authenticated
  using (workspace_id = any ((select app.my_workspaces('viewer'))::uuid[]));

-- What a sent mail said stands with its deal, and nowhere else. Only its author corrects it.
create policy own_letters on public.dealwright_activities as restrictive for update to authenticated
  using (type <> 'email' or completed_at is null or created_by = (select auth.uid()));
create policy own_letters_to_remove on public.dealwright_activities as restrictive for delete to authenticated
  using (type <> 'email' or completed_at is null or created_by = (select auth.uid()));

-- Any editor ends a proposal; only its sender brings it back.
create policy own_to_reopen on public.dealwright_deal_shares as restrictive for update to authenticated
  using (true) with check (status = 'revoked' or created_by = (select auth.uid()));

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.dealwright_guard_comment() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    new.workspace_id := (select workspace_id from public.dealwright_deals where id = new.deal_id);
    new.user_id := auth.uid();
    return new;
  end if;
  if new.content <> old.content or new.user_id <> old.user_id or new.deal_id <> old.deal_id or new.parent_id is distinct from old.parent_id then
    if old.user_id is distinct from auth.uid() or new.user_id <> old.user_id or new.deal_id <> old.deal_id then
      raise exception 'Only its author can change this comment.' using errcode = '42501';
    end if;
    new.is_edited := true;
  end if;
  return new;
end $$;

create or replace function app.dealwright_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable set search_path = '' as $$
  select not p_write or not exists (
    with home as (select distinct split_part(path, '/', 1)::uuid as id from unnest(p_paths) path)
    select from home join public.dealwright_deal_attachments a on a.workspace_id = home.id
    where home.id || '/dealwright/' || a.file_key = any (p_paths)
    union all
    select from home join public.dealwright_deal_shares s on s.workspace_id = home.id
    cross join jsonb_array_elements(app.list(s.deal_snapshot -> 'documents')) document
    where home.id || '/dealwright/' || (document ->> 'key') = any (p_paths))
$$;

create or replace function app.dealwright_clear_stage() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_other constant uuid := (
  select id from public.dealwright_stages where pipeline_id = old.pipeline_id and id <> old.id order by position, id limit 1);
begin
  if v_other is not null then
    update public.dealwright_deals set stage_id = v_other where stage_id = old.id and deleted_at is not null;
  end if;
  return old;
end $$;

create or replace function public.dealwright_digest(p_workspace_id uuid, p_user_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  with own as (
    select * from public.dealwright_deals
    where workspace_id = p_workspace_id and owner_id = p_user_id and outcome = 'open' and deleted_at is null
  )
  select jsonb_build_object(
    'closing', (select coalesce(jsonb_agg(jsonb_build_object('title', title, 'day', expected_close_date) order by expected_close_date), '[]')
      from (select * from own where expected_close_date <= current_date + 7 order by expected_close_date limit 20) d),
    'due', (select coalesce(jsonb_agg(jsonb_build_object('title', title, 'day', scheduled_at::date) order by scheduled_at), '[]')
      from (select a.* from public.dealwright_activities a join own on own.id = a.deal_id and own.workspace_id = a.workspace_id
        where a.completed_at is null and a.scheduled_at < current_date + 1 and a.type <> 'stage_change' order by a.scheduled_at limit 20) a))
$$;

select app.offer('public.dealwright_digest(uuid,uuid)', 'service_role');

create or replace function app.dealwright_sign_rules() returns trigger language plpgsql set search_path = '' as $$
declare v_former constant jsonb := case when tg_op = 'UPDATE' then app.list(old.value) else '[]' end;
begin
  select coalesce(jsonb_agg(
    case when jsonb_typeof(rule) <> 'object' then rule
    else coalesce(
      (select former from jsonb_array_elements(v_former) former
        where jsonb_typeof(former) = 'object' and former - 'written_by' = rule - 'written_by' limit 1),
      rule || jsonb_build_object('written_by', auth.uid())) end order by n), '[]')
  into new.value from jsonb_array_elements(app.list(new.value)) with ordinality r (rule, n);
  return new;
end $$;

create or replace function app.dealwright_start_rules(p_deal public.dealwright_deals, p_trigger text) returns void
language sql security definer set search_path = '' as $$
  select app.dealwright_start_run(p_deal, 'rule', r ->> 'id', r ->> 'name', r,
    case when r ? 'written_by' then (select id from auth.users where id::text = r ->> 'written_by') else coalesce(auth.uid(), p_deal.owner_id) end)
  from public.dealwright_settings s, jsonb_array_elements(app.list(s.value)) r
  where s.workspace_id = p_deal.workspace_id and s.key = 'automations' and r ->> 'trigger' = p_trigger and r -> 'enabled' = 'true'
$$;

create or replace function app.dealwright_start_triggers(p_deal public.dealwright_deals) returns void
language sql security definer set search_path = '' as $$
  select app.dealwright_start_run(p_deal, 'sequence', t.id::text, coalesce(t.sequence_config ->> 'name', 'Stage e-mails'),
    t.sequence_config, t.created_by)
  from public.dealwright_stage_triggers t
  where t.stage_id = p_deal.stage_id and t.workspace_id = p_deal.workspace_id and t.is_active and t.trigger_type = 'email_sequence'
    and not exists (select from public.dealwright_runs where deal_id = p_deal.id and rule_id = t.id::text and status = 'active')
$$;

create or replace function app.dealwright_own_words() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.sequence_config <> old.sequence_config or new.stage_id <> old.stage_id or new.is_active and not old.is_active then new.created_by := auth.uid(); end if;
  return new;
end $$;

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
  perform set_config('app.round', v_run.round::text, true);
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
        perform app.dealwright_notify(coalesce(v_deal.owner_id, v_run.author_id), v_deal.workspace_id, 'rule', v_value, v_deal.title, v_deal.id);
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
  perform set_config('app.round', '', true);

  update public.dealwright_runs set
    step = p_move ->> 'next', woken = case p_move ->> 'state' when 'paused' then 'time' end, due_at = v_due, error = v_error,
    tries = case when p_move ->> 'state' = 'retrying' then tries + 1 else 0 end,
    status = case when v_error is not null and p_move ->> 'state' <> 'retrying' then 'failed'
      when p_move ->> 'next' is null then 'completed' else status end
  where id = p_run_id and status = 'active' returning * into v_run;
  if v_run.status = 'active' and v_due > now() then
    perform app.dealwright_wake_run(v_run.id, v_run.deal_id, v_due);
  elsif v_run.status = 'failed' then
    -- Its author may have left.
    perform app.dealwright_notify(
      coalesce((select user_id from public.workspace_members where workspace_id = v_deal.workspace_id and user_id = v_run.author_id), v_deal.owner_id),
      v_deal.workspace_id, 'failed',
      format('“%s” stopped', v_run.name), v_error, v_deal.id);
  end if;
end $$;

select app.offer('public.dealwright_settle_run(uuid,text,jsonb,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger sign_rules before insert or update of value on public.dealwright_settings for each row
  when (current_user = 'authenticated' and new.key = 'automations' and jsonb_typeof(new.value) = 'array')
  execute function app.dealwright_sign_rules();
create trigger clear_stage before delete on public.dealwright_stages
  for each row execute function app.dealwright_clear_stage();

-- A merged record hands on what people write to it, not what merges and corrections change in all records alike.
drop trigger pass_on on public.dealwright_deals;
create trigger pass_on after update on public.dealwright_deals for each row
  when (current_user = 'authenticated' and old.merged_into is not null and new.merged_into = old.merged_into)
  execute function app.dealwright_pass_on();
drop trigger pass_on on public.dealwright_contacts;
create trigger pass_on after update on public.dealwright_contacts for each row
  when (current_user = 'authenticated' and old.merged_into is not null and new.merged_into = old.merged_into)
  execute function app.dealwright_pass_on();

-- After "guard_comment", which names the workspace.
create trigger hand_on before insert on public.dealwright_deal_comments
  for each row execute function app.dealwright_complete_activity();
create trigger hand_on before insert on public.dealwright_deal_attachments
  for each row execute function app.dealwright_complete_activity();
create trigger hand_on before insert on public.dealwright_deal_custom_values
  for each row execute function app.dealwright_complete_activity();
