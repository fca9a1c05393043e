-- What two administrators change at once, and what a deleted check-in leaves behind.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function note_set_password(uuid,uuid);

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
