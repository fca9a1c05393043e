-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.inquira_hand_on(p_workspace_id uuid, p_author_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_next uuid := app.first_here(p_workspace_id, variadic array(
    select user_id from public.inquira_members
    where workspace_id = p_workspace_id and owner_id = p_author_id and role = 'editor' order by created_at, id));
  v_rule public.rules;
  v_former constant text := (select lower(email) from auth.users where id = p_author_id);
begin
  if v_next is null or v_next = p_author_id then
    -- The owner goes, and an admin looks after the workspace.
    select user_id into v_next from public.workspace_members
    where workspace_id = p_workspace_id and user_id <> p_author_id and role in ('owner', 'admin') order by role = 'owner' desc, created_at, user_id limit 1;
  end if;
  delete from public.inquira_members where workspace_id = p_workspace_id and p_author_id in (owner_id, user_id);
  if v_next is null then return; end if;
  -- News of who answers no longer goes to whoever left, but to whom the form has now.
  update public.inquira_forms f set settings = jsonb_set(settings, '{submissionAlertRecipients}', to_jsonb((
    select string_agg(case when lower(trim(r)) = v_former then u.email else trim(r) end, ', ' order by n)
    from unnest(string_to_array(f.settings ->> 'submissionAlertRecipients', ',')) with ordinality e (r, n))))
  from auth.users u
  where u.id = v_next and workspace_id = p_workspace_id and user_id = p_author_id
    and strpos(lower(settings ->> 'submissionAlertRecipients'), v_former) > 0;
  update public.inquira_forms set user_id = v_next where workspace_id = p_workspace_id and user_id = p_author_id;
  -- Nobody but its author sees a workflow, and one that stopped for good would be missed by those who answer.
  for v_rule in
    update public.rules set written_by = v_next where workspace_id = p_workspace_id and app = 'inquira' and written_by = p_author_id returning *
  loop
    if v_rule.is_active then perform app.stop_rule_of_former(v_rule.id); end if;
  end loop;
  update public.inquira_trash set deleted_by = v_next
  where deleted_by = p_author_id and form_id in (select id from public.inquira_forms where workspace_id = p_workspace_id and user_id = v_next);
end $$;
set check_function_bodies = on;
-- End of the functions.
