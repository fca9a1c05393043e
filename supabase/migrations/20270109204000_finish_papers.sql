-- A deleted contract's files go as well.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.pactora_drop_files() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_paths jsonb;
begin
  if tg_table_name = 'pactora_contracts' then
    select jsonb_agg(old.workspace_id || '/pactora/' || file_key) into v_paths from public.pactora_attachments where contract_id = old.id;
  else
    select jsonb_agg(c.workspace_id || '/pactora/' || file_key) into v_paths from gone g join public.pactora_contracts c on c.id = g.contract_id;
  end if;
  if v_paths is not null then perform public.schedule_work('pactora-remove-files', jsonb_build_object('paths', v_paths)); end if;
  return old;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger drop_files before delete on public.pactora_contracts for each row execute function app.pactora_drop_files();
create trigger drop_files after delete on public.pactora_attachments referencing old table as gone
  for each statement execute function app.pactora_drop_files();
