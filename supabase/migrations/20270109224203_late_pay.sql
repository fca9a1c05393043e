-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.patternly_tell_of_template() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  -- Standard templates are nobody's, and have no history.
  if coalesce(new.workspace_id, old.workspace_id) is null then return null; end if;
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
  elsif tg_op = 'DELETE' then
    if exists (select from public.workspaces where id = old.workspace_id) then perform app.happened(old, 'deleted'); end if;
  else
    if new.revision <> old.revision then
      perform app.happened(new, 'updated');
      -- Other words are another template than the one that people approved.
      perform app.lapse_approvals('patternly_template_approvals', new.id, old.revision);
    end if;
    perform app.happened(new, 'changed', p_details => app.changes(old, new, 'title', 'category_id', 'primary_language', 'is_personal'));
    -- Who notices late that a template tells of pay closes what was made of it until then as well.
    if new.is_personal and not old.is_personal then
      update public.patternly_generated_documents set is_personal = true where template_id = new.id and not is_personal;
      update public.patternly_bulk_runs set is_personal = true where template_id = new.id and not is_personal;
    end if;
  end if;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.
