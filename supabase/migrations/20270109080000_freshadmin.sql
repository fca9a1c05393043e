-- What a team lead, an admin who was removed, and a super administrator could still do to others unseen.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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

create or replace function app.end_organization_invitations() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  -- None where it was the workspace: then all of its organisations count.
  v_organization_id constant uuid := to_jsonb(old) ->> 'organization_id';
  v_email constant text := (select lower(email) from auth.users where id = old.user_id);
begin
  if old.user_id = auth.uid() then return null; end if;
  delete from public.organization_invitations i using public.organizations o
  where o.id = i.organization_id and o.workspace_id = old.workspace_id and o.id = coalesce(v_organization_id, o.id)
    and i.status = 'pending' and (
      tg_op = 'DELETE' and i.email = v_email
      or i.invited_by = old.user_id and (tg_op = 'DELETE' or i.role <> 'member')
        -- Who looks after the one or the other may still invite.
        and not exists (select from public.organization_roles
          where organization_id = o.id and user_id = old.user_id and role = 'org_admin')
        and not exists (select from public.workspace_members
          where workspace_id = o.workspace_id and user_id = old.user_id and app.role_rank(role) >= app.role_rank('admin')));
  return null;
end $$;

create or replace function public.check_mail(p_to text, p_event text default null) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_strip_nulls(jsonb_build_object(
    'refused', case
      -- Whoever may edit these settings could otherwise take over an account unseen.
      when p_event = 'password_set' then null
      when exists (
        select from jsonb_array_elements(app.list(app.mail_settings() -> 'notifEvents')) e
        where e ->> 'id' = p_event and e -> 'enabled' = 'false') then 'switched_off'
      when app.is_blocked(p_to) then 'blocked' end,
    'fromName', nullif(trim(app.mail_settings() ->> 'senderName'), ''),
    'replyTo', nullif(trim(app.mail_settings() ->> 'replyTo'), '')))
$$;

select app.offer('public.check_mail(text,text)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger keep_others_results before delete on public.organization_goals
  for each row execute function app.keep_others_results();
create trigger end_invitations after delete or update of role on public.organization_roles
  for each row execute function app.end_organization_invitations();
create trigger end_organization_invitations after delete or update of role on public.workspace_members
  for each row execute function app.end_organization_invitations();

revoke update on public.admin_feature_flags from authenticated;
grant update (enabled) on public.admin_feature_flags to authenticated;
