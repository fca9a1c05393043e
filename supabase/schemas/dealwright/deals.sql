create or replace function app.dealwright_require(p_workspace_id uuid, p_role text) returns void
language plpgsql stable set search_path = '' as $$
begin
  if p_workspace_id is null or not p_workspace_id = any (app.my_workspaces(p_role)) then
    raise exception 'You may not change this.' using errcode = '42501';
  end if;
end $$;

-- A merged record hands on what is still written about it.
create or replace function app.dealwright_current(p_table regclass, p_id uuid, p_workspace_id uuid) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare v_id uuid;
begin
  execute format('select merged_into from %s where id = $1 and workspace_id = $2', p_table) into v_id using p_id, p_workspace_id;
  return coalesce(v_id, p_id);
end $$;

-- Only a merge says that a record was merged: in one that is only called so, moves, wins and new owners go unnoticed.
create or replace function app.dealwright_keep_merged() returns trigger language plpgsql set search_path = '' as $$
begin
  new.merged_into := old.merged_into;
  if old.merged_into is not null then new.deleted_at := old.deleted_at; end if;
  return new;
end $$;

create or replace function app.dealwright_pass_on() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_changed jsonb;
  v_columns text;
begin
  select jsonb_object_agg(key, value), string_agg(quote_ident(key), ', ') into v_changed, v_columns
  from jsonb_each(to_jsonb(new))
  where value is distinct from to_jsonb(old) -> key and key not in ('updated_at', 'deleted_at', 'merged_into');
  if v_columns is not null then
    execute format('update public.%1$I t set (%2$s) = (select %2$s from jsonb_populate_record(null::public.%1$I, $1))
      where id = $2 and workspace_id = $3', tg_table_name, v_columns) using v_changed, new.merged_into, new.workspace_id;
  end if;
  return null;
end $$;

-- A pipeline's last stage is that of the deals that were won.
create or replace function app.dealwright_last_stage(p_pipeline_id uuid) returns uuid
language sql stable security definer set search_path = '' as $$
  select id from public.dealwright_stages where pipeline_id = p_pipeline_id order by position desc, id desc limit 1
$$;

-- What follows from a deal's stage and outcome, whoever wrote them.
create or replace function app.dealwright_complete_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_was constant text := case when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_is_moved boolean := true;
  v_stage public.dealwright_stages;
  v_last_id uuid;
  v_day date;
  v_rated text;
begin
  if tg_op = 'INSERT' then
    -- A file brings its own days; what somebody adds begins now.
    if new.is_imported then
      new.created_at := least(new.created_at, new.closed_at, now());
    elsif auth.uid() is not null then
      new.created_at := now();
    end if;
    new.stage_entered_at := least(greatest(coalesce(case when new.is_imported then new.stage_entered_at end, new.created_at), new.created_at), now());
    new.closed_rates := '{}';
    new.former_closed_at := null;
  else
    new.closed_rates := old.closed_rates;
    if not app.is_quiet() then
      new.former_closed_at := old.former_closed_at;
      new.created_at := old.created_at;
      new.stage_entered_at := old.stage_entered_at;
      new.closed_stage_id := old.closed_stage_id;
      new.closed_probability := old.closed_probability;
    end if;
    v_is_moved := new.stage_id <> old.stage_id;
  end if;

  if v_is_moved or new.pipeline_id <> old.pipeline_id then
    select * into v_stage from public.dealwright_stages where workspace_id = new.workspace_id and id in (
      -- Written without a connection, it may name a stage whose deals went on in another one meanwhile.
      new.stage_id, (select stage_id from public.dealwright_former_stages where id = new.stage_id and workspace_id = new.workspace_id))
    order by id = new.stage_id desc limit 1;
    if v_stage.id is null then
      raise exception 'This stage is no longer there. Choose another one.' using errcode = 'PT422';
    end if;
    new.stage_id := v_stage.id;
    new.pipeline_id := v_stage.pipeline_id;
  end if;
  v_last_id := app.dealwright_last_stage(new.pipeline_id);
  -- Whatever leads into the last stage wins the deal: left open there, it would count as still to be sold.
  if v_is_moved and new.stage_id = v_last_id and new.outcome = v_was and v_was <> 'won' and not app.is_quiet()
    and not (tg_op = 'INSERT' and new.is_imported)
    and exists (select from public.dealwright_stages where pipeline_id = new.pipeline_id and id <> v_last_id)
  then
    new.outcome := 'won';
  end if;

  if v_was = 'open' and new.outcome = 'open' then
    if tg_op = 'UPDATE' and v_is_moved and not app.is_quiet() then new.stage_entered_at := now(); end if;
  elsif v_was = 'open' then
    -- An import brings the stage in which it was closed there.
    new.closed_stage_id := case when tg_op = 'UPDATE' and not app.is_quiet() then old.stage_id else coalesce(new.closed_stage_id, new.stage_id) end;
    if tg_op = 'UPDATE' then new.closed_probability := old.probability; end if;
  elsif new.outcome <> v_was and new.outcome <> 'won' and not v_is_moved then
    -- Back to where it was closed, unless somebody chose another stage.
    select id into new.stage_id from public.dealwright_stages
    where pipeline_id = new.pipeline_id and (id <> v_last_id or id = old.stage_id)
    order by id <> v_last_id desc, id = coalesce(old.closed_stage_id, old.stage_id) desc, position desc, id desc limit 1;
  end if;
  if v_was <> 'open' and new.outcome = 'open' then
    -- The time between doesn't count.
    new.stage_entered_at := case when new.stage_id = old.closed_stage_id
      then least(old.stage_entered_at + greatest(now() - old.closed_at, '0'), now()) else now() end;
    new.probability := coalesce(old.closed_probability, case when new.probability = old.probability then 50 else new.probability end);
    new.closed_stage_id := null;
    new.closed_probability := null;
    new.former_closed_at := old.closed_at;
    new.closed_at := null;
    new.outcome_reason := null;
  elsif new.outcome <> v_was then
    new.closed_at := coalesce(new.closed_at, now());
    new.former_closed_at := null;
    -- Why it was lost is no reason for its being won.
    if v_was <> 'open' and new.outcome_reason is not distinct from old.outcome_reason then new.outcome_reason := null; end if;
    if not (tg_op = 'INSERT' and new.is_imported) then
      new.probability := case new.outcome when 'won' then 100 else 0 end;
      if new.outcome = 'won' then new.stage_id := v_last_id; end if;
    end if;
  end if;
  if new.contact_id is not null and (tg_op = 'INSERT' or new.contact_id is distinct from old.contact_id) then
    new.contact_id := app.dealwright_current('public.dealwright_contacts', new.contact_id, new.workspace_id);
  end if;
  new.outcome_when_deleted := case when new.deleted_at is null or tg_op = 'INSERT' then null
    when old.deleted_at is null then old.outcome else old.outcome_when_deleted end;

  if new.outcome = 'open' then
    new.closed_rate := null;
    new.closed_currency := null;
  else
    -- What a closed deal was worth stays, also for whoever reopens it for a correction, or returns to a former currency.
    new.closed_currency := app.dealwright_currency(new.workspace_id);
    if new.currency = new.closed_currency then
      new.closed_rate := 1;
    elsif tg_op = 'UPDATE' and old.closed_rate is not null
      and (old.currency, old.closed_currency, old.closed_at) is not distinct from (new.currency, new.closed_currency, new.closed_at) then
      new.closed_rate := old.closed_rate;
    else
      v_day := app.dealwright_day(new.workspace_id, new.closed_at);
      v_rated := concat_ws(' ', new.currency, new.closed_currency, v_day);
      new.closed_rate := coalesce((new.closed_rates ->> v_rated)::numeric,
        app.dealwright_rate(new.workspace_id, new.currency, new.closed_currency, v_day));
      if new.closed_rate is not null then new.closed_rates := new.closed_rates || jsonb_build_object(v_rated, new.closed_rate); end if;
    end if;
  end if;
  return new;
end $$;

-- The entry of a move, which figures count, and what follows from it.
create or replace function app.dealwright_follow_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_back constant boolean := tg_op = 'UPDATE' and old.deleted_at is not null and new.deleted_at is null;
  -- What happened to a deleted deal was told to nobody, and is news when it comes back.
  v_was constant text := case when v_is_back then coalesce(old.outcome_when_deleted, old.outcome) when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_owner constant uuid := case when tg_op = 'UPDATE' then old.owner_id end;
  v_has_moved constant boolean := tg_op = 'UPDATE' and new.stage_id <> old.stage_id;
  v_stage text;
begin
  if app.is_quiet() or new.merged_into is not null then return null; end if;
  -- Also of a deleted deal, which may come back.
  if v_has_moved then
    select name into v_stage from public.dealwright_stages where id = new.stage_id;
    insert into public.dealwright_activities (workspace_id, deal_id, type, title, completed_at, stage_id, created_by)
    values (new.workspace_id, new.id, 'stage_change', 'Moved to ' || v_stage, now(), new.stage_id, auth.uid());
  end if;
  if v_is_back then
    -- What a reset hid together with it.
    update public.dealwright_activities set deleted_at = null where deal_id = new.id and workspace_id = new.workspace_id and deleted_at = old.deleted_at;
    update public.dealwright_contacts set deleted_at = null
    where id = new.contact_id and workspace_id = new.workspace_id and deleted_at = old.deleted_at and merged_into is null;
  end if;
  -- A deleted deal's mails and rules end when the next of them is due, so that "Undo" brings them back as well.
  if new.deleted_at is not null or tg_op = 'INSERT' and new.is_imported then return null; end if;

  -- Reopened, or lost after all: nobody is thanked for an order that was taken back.
  if new.outcome <> v_was then
    update public.dealwright_runs set status = 'ended' where deal_id = new.id and status = 'active' and outcome = v_was and outcome <> 'open';
  end if;
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
    perform app.dealwright_start_rules(new, 'deal_created');
  elsif v_has_moved then
    perform app.happened(new, 'stage_changed', '{}', jsonb_build_object('stage', v_stage));
    perform app.dealwright_start_rules(new, 'stage_changed');
  end if;
  if new.outcome <> v_was and new.outcome <> 'open' then
    perform app.dealwright_end_runs(new.id, 'sequence');
    perform app.happened(new, new.outcome, '{}',
      jsonb_build_object('outcome', new.outcome, 'deal', jsonb_build_object('reason', new.outcome_reason)));
    perform app.dealwright_start_rules(new, 'deal_' || new.outcome);
  elsif new.outcome = 'open' and (tg_op = 'INSERT' or v_has_moved) then
    perform app.dealwright_start_triggers(new);
  end if;
  -- Whoever adds a deal has it, if nobody else does.
  if new.owner_id is distinct from v_owner and (tg_op = 'UPDATE' or new.owner_id is distinct from auth.uid()) then
    -- Of an update, people hear once for all its deals.
    perform app.happened(new, 'assigned', case when tg_op = 'INSERT' then app.dealwright_listeners(new.workspace_id, 'assigned', new.owner_id) end,
      jsonb_build_object('from', app.person_label(v_owner), 'to', app.person_label(new.owner_id), 'notice', 'A deal is yours now'));
  end if;
  return null;
end $$;

create or replace function app.dealwright_tell_owners() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if app.is_quiet() then return null; end if;
  perform app.notify(array_agg(after::public.dealwright_deals), 'assigned',
    app.dealwright_listeners(after.workspace_id, 'assigned', after.owner_id),
    '{"notice": "A deal is yours now", "notices": "%s deals are yours now"}')
  from after join before using (id)
  where after.owner_id <> coalesce(before.owner_id, '00000000-0000-0000-0000-000000000000') and after.deleted_at is null
  group by after.workspace_id, after.owner_id;
  return null;
end $$;

-- What is still written about a merged deal: activities, comments, files and custom values.
create or replace function app.dealwright_complete_activity() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.deal_id is not null then
    new.deal_id := app.dealwright_current('public.dealwright_deals', new.deal_id, new.workspace_id);
  end if;
  return new;
end $$;

-- The same on every device, so that two people who fill in a field without a connection write one value.
create or replace function app.dealwright_identify_value() returns trigger language plpgsql set search_path = '' as $$
begin
  new.id := encode(substr(sha256(convert_to(new.deal_id || ' ' || new.field_id, 'UTF8')), 1, 16), 'hex')::uuid;
  return new;
end $$;

create or replace function app.dealwright_forget_activities() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.dealwright_activities a using gone where a.deal_id = gone.id and a.workspace_id = gone.workspace_id;
  return null;
end $$;

-- Deals keep a copy of their contact's name and address. Where it was equal, a correction reaches it.
create or replace function app.dealwright_correct_copies() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.dealwright_deals set
    contact_name = case when coalesce(contact_name, '') = old.name then new.name else contact_name end,
    contact_email = case when coalesce(contact_email, '') = old.email then new.email else contact_email end
  where contact_id = new.id and workspace_id = new.workspace_id
    and (coalesce(contact_name, '') = old.name and new.name <> old.name or coalesce(contact_email, '') = old.email and new.email <> old.email);
  return null;
end $$;

-- Deals and mails that carry somebody's address are theirs, also where these came first.
create or replace function app.dealwright_link_contact() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.deleted_at is not null or trim(new.email) = ''
    or tg_op = 'UPDATE' and (old.email, old.deleted_at) is not distinct from (new.email, new.deleted_at) then return null; end if;
  update public.dealwright_deals d set contact_id = new.id
  where d.workspace_id = new.workspace_id and lower(trim(d.contact_email)) = lower(trim(new.email)) and (d.contact_id is null
    or not exists (select from public.dealwright_contacts where id = d.contact_id and deleted_at is null));
  update public.dealwright_email_sends set contact_id = new.id
  where workspace_id = new.workspace_id and lower(to_email) = lower(trim(new.email)) and contact_id is null;
  return null;
end $$;

-- People comment in their own name; only the author changes what a comment says and where it stands.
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
  else
    new.is_edited := old.is_edited;
  end if;
  return new;
end $$;

-- Those of these people who want to hear of such things.
create or replace function app.dealwright_listeners(p_workspace_id uuid, p_event text, variadic p_people uuid[]) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(person), '{}') from unnest(p_people) person where not exists (
    select from public.dealwright_notification_prefs
    where user_id = person and workspace_id = p_workspace_id and p_event = any (muted))
$$;

create or replace function app.dealwright_notify(
  p_deal_id uuid, p_event text, p_person uuid, p_title text, p_message text default null
) returns void language sql security definer set search_path = '' as $$
  select app.notify(d, p_event, app.dealwright_listeners(d.workspace_id, p_event, p_person), jsonb_build_object(
    'notice', p_title, 'message', p_message, 'severity', case p_event when 'failed' then 'warning' end))
  from public.dealwright_deals d where id = p_deal_id
$$;

-- Whoever is named in a comment hears of it.
create or replace function app.dealwright_tell_mentioned() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_notify(new.deal_id, 'mention', person, 'You were mentioned', left(new.content, 200))
  from unnest(app.people_named(new.workspace_id, new.content)) person;
  return null;
end $$;

-- Files of deals are for everyone in the workspace. What a deal or a proposal names stays as it is: deleted and
-- stored anew, it would be another paper than the customer accepted.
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
