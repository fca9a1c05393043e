-- A proposal carries its sender's logo along.
alter table public.dealwright_deal_shares drop constraint modest_texts;
alter table public.dealwright_deal_shares add constraint modest_texts check (
  length(title) <= 1000 and length(description) <= 200000 and length(branding::text) + length(settings::text) <= 220000) not valid;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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

create or replace function public.dealwright_snapshot(p_pipeline_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_require((select workspace_id from public.dealwright_pipelines where id = p_pipeline_id), 'editor');
  perform app.dealwright_snapshot_of(p_pipeline_id);
end $$;

select app.offer('public.dealwright_snapshot(uuid)', 'authenticated');

create or replace function public.dealwright_share_deal(
  p_deal_id uuid, p_title text, p_description text, p_branding jsonb, p_settings jsonb, p_attachment_ids uuid[], p_expires_at timestamptz
) returns text language plpgsql security definer set search_path = '' as $$
declare
  v public.dealwright_deals;
  v_token text;
begin
  select * into v from public.dealwright_deals where id = p_deal_id and deleted_at is null;
  perform app.dealwright_require(v.workspace_id, 'editor');
  -- The customer's browser shows them as they are: a picture that comes along, and a colour.
  if coalesce(p_branding ->> 'logoUrl', '') !~ '^(data:image/png;base64,[A-Za-z0-9+/=]+)?$' or length(p_branding ->> 'logoUrl') > 200000 then
    raise exception 'This logo can’t be used. Choose a smaller picture.' using errcode = 'PT422';
  elsif coalesce(p_branding ->> 'accentColor', '#14b8a6') !~ '^#[0-9a-fA-F]{6}$' then
    raise exception 'This is no colour.' using errcode = 'PT422';
  end if;
  insert into public.dealwright_deal_shares (workspace_id, deal_id, title, description, branding, settings, expires_at, deal_snapshot)
  select v.workspace_id, v.id, coalesce(nullif(trim(p_title), ''), v.title || ' — Proposal'), coalesce(p_description, ''),
    jsonb_build_object('companyName', coalesce(v.company_name, ''), 'logoUrl', '', 'accentColor', '#14b8a6') || coalesce(p_branding, '{}'),
    '{"showValue": true, "showTimeline": true, "showDocuments": true, "requireApproval": false, "allowComments": true}' || coalesce(p_settings, '{}'),
    p_expires_at, jsonb_build_object(
      'deal', jsonb_build_object('title', v.title, 'value', v.value, 'currency', v.currency, 'contactName', coalesce(v.contact_name, ''),
        'contactEmail', coalesce(v.contact_email, ''), 'companyName', coalesce(v.company_name, ''), 'probability', v.probability,
        'expectedCloseDate', coalesce(v.expected_close_date::text, ''), 'createdAt', v.created_at, 'notes', coalesce(v.notes, ''),
        'labels', v.labels, 'priority', v.priority, 'outcome', v.outcome),
      'stage', (select jsonb_build_object('name', name, 'color', color, 'order', position) from public.dealwright_stages where id = v.stage_id),
      'stages', (select jsonb_agg(jsonb_build_object('name', name, 'color', color, 'order', position) order by position)
        from public.dealwright_stages where pipeline_id = v.pipeline_id),
      'recentActivities', (select coalesce(jsonb_agg(jsonb_build_object('type', type, 'title', title, 'scheduledAt', scheduled_at) order by scheduled_at desc), '[]')
        from (select * from public.dealwright_activities where deal_id = v.id and workspace_id = v.workspace_id and type <> 'stage_change'
          order by scheduled_at desc limit 20) a),
      'nextSteps', (select coalesce(jsonb_agg(jsonb_build_object('title', title, 'description', description, 'dueDate', scheduled_at, 'completed', false) order by scheduled_at), '[]')
        from (select * from public.dealwright_activities where deal_id = v.id and workspace_id = v.workspace_id and type = 'task' and completed_at is null
          order by scheduled_at limit 10) a),
      'documents', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', file_name, 'size', file_size, 'key', file_key) order by created_at), '[]')
        from public.dealwright_deal_attachments where deal_id = v.id and id = any (p_attachment_ids)))
  returning share_token into v_token;
  return v_token;
end $$;

select app.offer('public.dealwright_share_deal(uuid,text,text,jsonb,jsonb,uuid[],timestamptz)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger tell_owners after update on public.dealwright_deals referencing old table as before new table as after
  for each statement execute function app.dealwright_tell_owners();
